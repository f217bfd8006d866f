#include "objs/fracture/tuvo_voronoi.h"

#include <LinearMath/btConvexHullComputer.h>

#include <algorithm>
#include <cmath>

struct Place {
    double x, y, z;
};
static Place operator-(vec3 a, vec3 b) {
    return {double(a.x) - double(b.x), double(a.y) - double(b.y), double(a.z) - double(b.z)};
}
static double dot(Place a, Place b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// A convex solid around its corners, which are relative to the cell's site.
struct Hull {
    // Leaves only the corners. False when they hold no volume.
    bool enclose() {
        computer.compute(&corners[0].x, sizeof(Place), int(corners.size()), 0, 0);
        std::vector<Place> kept;
        for (int i = 0; i < computer.vertices.size(); ++i)
            kept.push_back(corners[size_t(computer.original_vertex_index[i])]);
        corners = std::move(kept);
        return computer.faces.size() >= 4;
    }

    // Takes away what is nearer to the other site than to this one.
    bool clip(Place site) {
        double middle = dot(site, site) / 2;
        auto excess = [&](int corner) { return dot(corners[size_t(corner)], site) - middle; };
        std::vector<Place> kept;
        for (int i = 0; i < int(corners.size()); ++i) {
            if (excess(i) <= 0) kept.push_back(corners[size_t(i)]);
        }
        if (kept.size() == corners.size()) return true;
        for (int i = 0; i < computer.edges.size(); ++i) {
            int from = computer.edges[i].getSourceVertex(), to = computer.edges[i].getTargetVertex();
            double a = excess(from), b = excess(to);
            if (!(a < 0 && b > 0)) continue; // each edge is listed both ways
            Place p = corners[size_t(from)], q = corners[size_t(to)];
            double t = a / (a - b);
            kept.push_back({p.x + t * (q.x - p.x), p.y + t * (q.y - p.y), p.z + t * (q.z - p.z)});
        }
        corners = std::move(kept);
        return corners.size() >= 4 && enclose();
    }

    double radius() const {
        double most = 0;
        for (Place corner : corners) most = std::max(most, dot(corner, corner));
        return std::sqrt(most);
    }

    std::vector<Place> corners;
    btConvexHullComputer computer;
};

static VoronoiCell make_cell(const Hull &hull, vec3 site) {
    VoronoiCell cell;
    for (Place corner : hull.corners)
        cell.points.push_back({float(corner.x + site.x), float(corner.y + site.y), float(corner.z + site.z)});
    for (int i = 0; i < hull.computer.faces.size(); ++i) {
        const btConvexHullComputer::Edge *edge = &hull.computer.edges[hull.computer.faces[i]];
        int first = edge->getSourceVertex();
        for (edge = edge->getNextEdgeOfFace(); edge->getTargetVertex() != first;
             edge = edge->getNextEdgeOfFace()) {
            for (int corner : {first, edge->getSourceVertex(), edge->getTargetVertex()})
                cell.triangles.push_back(uint32_t(corner));
        }
    }
    return cell;
}

std::vector<VoronoiCell> VoronoiCells(std::span<const vec3> sites, std::span<const vec3> hull_points) {
    std::vector<VoronoiCell> cells;
    std::vector<std::pair<double, Place>> others;
    auto is_further = [](const auto &a, const auto &b) { return a.first > b.first; };
    auto is_finite = [](vec3 place) { return VecDot(place, vec3()) == 0; };
    if (sites.size() < 2 || !std::ranges::all_of(hull_points, is_finite)) return cells;
    for (size_t i = 0; i < sites.size(); ++i) {
        if (!is_finite(sites[i])) continue;
        Hull hull;
        for (vec3 point : hull_points) hull.corners.push_back(point - sites[i]);
        if (hull.corners.empty() || !hull.enclose()) continue;
        others.clear();
        for (vec3 site : sites) {
            Place other = site - sites[i];
            double distance = std::sqrt(dot(other, other));
            if (distance > 0 && is_finite(site)) others.push_back({distance, other});
        }
        // The nearest first, until they are too far away to reach the cell.
        std::make_heap(others.begin(), others.end(), is_further);
        bool is_empty = false;
        while (!others.empty() && !is_empty && others[0].first <= 2 * hull.radius()) {
            is_empty = !hull.clip(others[0].second);
            std::pop_heap(others.begin(), others.end(), is_further);
            others.pop_back();
        }
        if (!is_empty) cells.push_back(make_cell(hull, sites[i]));
    }
    return cells;
}
