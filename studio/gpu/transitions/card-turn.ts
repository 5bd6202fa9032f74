/**
 * A card turned about its middle line, as a pinhole camera sees it from `camera` pixels in front of it.
 * `offset` is the pixel's place from the card's centre, `extent` the card's half size; `crosswise` turns it
 * about the horizontal line. Edge-on it shows nothing.
 */
export const CARD_TURN_WGSL = /* wgsl */ `
struct TurnedCard {
  /** The card's point at this pixel, from its centre. */
  source: vec2f,
  cover: f32,
  back: bool,
}

fn turnedCard(offset: vec2f, extent: vec2f, angle: f32, camera: f32, crosswise: bool) -> TurnedCard {
  let back = abs(angle) >= 1.57079632679;
  let turn = select(angle, angle - 3.14159265359 * sign(angle), back);
  let d = select(offset, offset.yx, crosswise);
  let size = select(extent, extent.yx, crosswise);
  let facing = camera * cos(turn) - d.x * sin(turn);
  if (abs(cos(turn)) < 0.001 || facing <= 0.0) { return TurnedCard(vec2f(0), 0.0, back); }
  let across = d.x * camera / facing;
  let depth = camera + across * sin(turn);
  let source = vec2f(across, d.y * depth / camera);
  let footprint = vec2f(camera * camera * cos(turn) / (depth * depth), camera / depth);
  let cover = clamp((size - abs(source)) * footprint + 0.5, vec2f(0), vec2f(1));
  return TurnedCard(select(source, source.yx, crosswise), cover.x * cover.y, back);
}
`
