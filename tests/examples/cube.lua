local middle, corner = color(0.5, 0.5), color(0.02, 0.02)
check("the cube is orange and lit", middle.x > 150 and middle.x > 1.5 * middle.y and middle.y > middle.z)
check("nothing is around it", corner.x + corner.y + corner.z == 0)
