/** Weights of the four points around a span at `t` in it, 0 to 1, and how they change along it. */
export const CATMULL_ROM_WGSL = /* wgsl */ `
fn catmullRom(t: f32) -> vec4f {
  let square = t * t;
  let cube = square * t;
  return vec4f(
    -cube + 2.0 * square - t,
    3.0 * cube - 5.0 * square + 2.0,
    -3.0 * cube + 4.0 * square + t,
    cube - square,
  ) / 2.0;
}

fn catmullRomSlope(t: f32) -> vec4f {
  let square = t * t;
  return vec4f(
    -3.0 * square + 4.0 * t - 1.0,
    9.0 * square - 10.0 * t,
    -9.0 * square + 8.0 * t + 1.0,
    3.0 * square - 2.0 * t,
  ) / 2.0;
}
`
