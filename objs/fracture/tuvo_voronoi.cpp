#include "objs/fracture/tuvo_voronoi.h"

#include <LinearMath/btConvexHullComputer.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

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

    double square_radius() const {
        double most = 0;
        for (Place corner : corners) most = std::max(most, dot(corner, corner));
        return most;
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

// Cuts the hull by those of the other sites that reach it: the nearest first, and only from a distance on.
static bool clip(Hull *hull, std::span<const vec3> sites, vec3 site, double from, double to) {
    std::vector<std::pair<double, Place>> others;
    for (vec3 other : sites) {
        Place offset = other - site;
        double square = dot(offset, offset);
        if (square > from * from && square <= to * to) others.push_back({square, offset});
    }
    std::ranges::sort(others, {}, &std::pair<double, Place>::first);
    for (const auto &[square, offset] : others) {
        if (square > 4 * hull->square_radius()) return true;
        if (!hull->clip(offset)) return false;
    }
    return true;
}

std::vector<VoronoiCell> VoronoiCells(std::span<const vec3> all_sites, std::span<const vec3> hull_points) {
    auto is_finite = [](vec3 place) { return VecDot(place, vec3()) == 0; };
    std::vector<vec3> sites;
    std::ranges::copy_if(all_sites, std::back_inserter(sites), is_finite);
    std::vector<VoronoiCell> cells;
    if (sites.size() < 2 || !std::ranges::all_of(hull_points, is_finite)) return cells;
    for (vec3 site : sites) {
        Hull hull;
        for (vec3 point : hull_points) hull.corners.push_back(point - site);
        if (hull.corners.empty() || !hull.enclose()) continue;
        // Within twice its radius all sites count. Most lie further away.
        double from = 0, to = 4 * std::sqrt(hull.square_radius()) / std::cbrt(double(sites.size()));
        bool is_left = clip(&hull, sites, site, from, to);
        while (is_left && 4 * hull.square_radius() > to * to) {
            from = std::exchange(to, 2 * to);
            is_left = clip(&hull, sites, site, from, to);
        }
        if (is_left) cells.push_back(make_cell(hull, site));
    }
    return cells;
}
