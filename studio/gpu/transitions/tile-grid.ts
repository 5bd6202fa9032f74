/** Pixel access and grid of the looks that work in pixels; the functions below are the same on the processor. */
export const TRANSITION_WGSL = /* wgsl */ `
fn frameSize() -> vec2f {
  return vec2f(textureDimensions(leftTex));
}

/** A side's colour at a pixel position, transparent outside the frame. */
fn clipAt(outgoing: bool, p: vec2f) -> vec4f {
  let uv = p / frameSize();
  return sideAt(outgoing, uv) * insideFrame(uv);
}

fn gridOf(size: vec2f, columns: f32) -> vec2f {
  return vec2f(columns, max(1.0, floor(columns * size.y / size.x + 0.5)));
}

struct CellBounds { low: vec2f, high: vec2f }

/** In whole pixels. */
fn cellBounds(index: vec2f, cell: vec2f) -> CellBounds {
  return CellBounds(ceil(index * cell - 0.5), ceil((index + 1.0) * cell - 0.5));
}

/** How much of the pixel at \`d\` from its centre a box covers. */
fn boxCover(extent: vec2f, d: vec2f) -> f32 {
  let cover = max(vec2f(0), min(extent, 0.5 + d) + min(extent, 0.5 - d));
  return cover.x * cover.y;
}

/** The progress of one of many parts that start one after another; \`place\` runs from 0 to 1. */
fn staggered(progress: f32, place: f32, stagger: f32) -> f32 {
  if (progress >= 1.0) { return 1.0; }
  return clamp((progress - stagger * place) / max(1.0 - stagger, 0.0001), 0.0, 1.0);
}
`

/** Cells nearest to square. */
export function gridOf(width: number, height: number, columns: number): { columns: number; rows: number } {
  return { columns, rows: Math.max(1, Math.floor((columns * height) / width + 0.5)) }
}

/** From where to where a column or row of cells reaches, in whole pixels. */
export function cellBounds(index: number, cell: number): { low: number; high: number } {
  return { low: Math.ceil(index * cell - 0.5), high: Math.ceil((index + 1) * cell - 0.5) }
}

/** The progress of one of many parts that start one after another; `place` runs from 0 to 1. */
export function staggered(progress: number, place: number, stagger: number): number {
  if (progress >= 1) return 1
  return Math.min(1, Math.max(0, (progress - stagger * place) / Math.max(1 - stagger, 0.0001)))
}
