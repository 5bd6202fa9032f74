/** Where a point lies in a quadrilateral: a at (0, 0), b at (1, 0), c at (1, 1) and d at (0, 1). */
export const QUAD_WGSL = /* wgsl */ `
fn cross2(a: vec2f, b: vec2f) -> f32 {
  return a.x * b.y - a.y * b.x;
}

fn beyondUnit(value: f32) -> f32 {
  return abs(value - clamp(value, 0.0, 1.0));
}

fn quadUv(point: vec2f, a: vec2f, b: vec2f, c: vec2f, d: vec2f) -> vec2f {
  let across = b - a;
  let down = d - a;
  let skew = a - b + c - d;
  let offset = point - a;
  let square = cross2(skew, down);
  let linear = cross2(across, down) + cross2(offset, skew);
  let constant = cross2(offset, across);
  var v = 0.5;
  if (abs(square) >= 1e-6) {
    // Nearly parallel sides cancel the difference of the two terms, so that root comes from the other one.
    let root = sqrt(max(linear * linear - 4.0 * constant * square, 0.0));
    let sum = -0.5 * (linear + select(-root, root, linear >= 0.0));
    let far = sum / square;
    let near = select(constant / sum, 0.0, sum == 0.0);
    v = select(far, near, beyondUnit(near) <= beyondUnit(far));
  } else if (abs(linear) > 1e-6) {
    v = -constant / linear;
  }
  let row = across + skew * v;
  var u = 0.5;
  if (abs(row.x) >= abs(row.y)) {
    if (abs(row.x) > 1e-6) { u = (offset.x - down.x * v) / row.x; }
  } else {
    u = (offset.y - down.y * v) / row.y;
  }
  return vec2f(u, v);
}
`

/**
 * Finds by Newton's method which point of the unit square a warp sends to a pixel. `map` names a function from there to
 * `Warped`, the pixel with its slopes along both axes.
 */
export function newtonWgsl(map: string): string {
  return /* wgsl */ `
struct Warped { position: vec2f, alongU: vec2f, alongV: vec2f }
struct Inverted { uv: vec2f, isFound: bool }
const MOST_STEPS = 12;

fn invertMap(point: vec2f, start: vec2f) -> Inverted {
  var uv = start;
  for (var steps = 0; steps <= MOST_STEPS; steps++) {
    let warped = ${map}(uv);
    let error = warped.position - point;
    if (length(error) < 0.01) { return Inverted(uv, true); }
    let area = cross2(warped.alongU, warped.alongV);
    if (abs(area) < 1e-9) { break; }
    uv -= vec2f(cross2(error, warped.alongV), cross2(warped.alongU, error)) / area;
  }
  return Inverted(uv, false);
}

fn inUnitSquare(uv: vec2f) -> bool {
  return all(uv >= vec2f(-0.0001)) && all(uv <= vec2f(1.0001));
}
`
}
