/*
 * Defines the GPU looks that slide one clip over the other or turn clips like cards. defineLook
 * makes the shader's Look struct from the names that uniforms or settings return, so each field
 * read as look.something must be among them. The flip and the blinds work out a centre, half size
 * and angle for the card under the pixel and leave the projection to clipCard.
 */
import { CARD_TURN_WGSL } from '../card-turn'
import { defineLook } from '../look-record'
import { TRANSITION_WGSL } from '../tile-grid'
import { transitionParamResolvers, transitionProgressEasing } from '../transition-values'

/**
 * The incoming clip's travel shrinks to 0. From the left, with width 1000 and eased progress 0.25,
 * travel is 750: pixels left of 250 show the incoming clip, read 750 further right. The added half
 * softens the edge over one pixel.
 */
export const cover = defineLook({
  id: 'cover',
  name: 'Cover',
  category: 'slide',
  hasDirection: true,
  uniforms: ({ progress, width, height, direction }) => ({
    progress: transitionProgressEasing(progress),
    width,
    height,
    direction,
  }),
  shader: /* wgsl */ `${TRANSITION_WGSL}
@fragment fn coverFragment(in: VertexOutput) -> @location(0) vec4f {
  let px = in.position.xy;
  let along = select(vec2f(1, 0), vec2f(0, 1), look.direction >= 2.0);
  let back = look.direction == 1.0 || look.direction == 3.0;
  let extent = dot(frameSize(), along);
  let travel = (1.0 - look.progress) * extent;
  let at = dot(px, along);
  let behindEdge = select(extent - travel - at, at - travel, back);
  let covered = clamp(behindEdge + 0.5, 0.0, 1.0);
  let incoming = clipAt(false, px + along * select(travel, -travel, back)) * covered;
  return premultipliedClamp(incoming + clipAt(true, px) * (1.0 - covered));
}
`,
})

/** The outgoing clip on the front of a card, the incoming one on its back. */
const CLIP_CARD_WGSL = /* wgsl */ `${TRANSITION_WGSL}${CARD_TURN_WGSL}
fn clipCard(p: vec2f, centre: vec2f, extent: vec2f, angle: f32, camera: f32, crosswise: bool) -> vec4f {
  if (angle == 0.0) { return clipAt(true, p); }
  let card = turnedCard(p - centre, extent, angle, camera, crosswise);
  let inner = max(extent - 0.5, vec2f(0));
  return clipAt(!card.back, centre + clamp(card.source, -inner, inner)) * card.cover;
}
`

/**
 * A single card as large as the frame. At progress 0 clipCard returns the outgoing clip untouched;
 * at 1 the half turn shows the back lying flat, which is the incoming clip.
 */
export const cardFlip = defineLook({
  id: 'cardFlip',
  name: 'Card Flip',
  category: 'custom',
  hasDirection: true,
  // Eased here with the function that the canvas drawing uses, so both show the same angle at the
  // same progress.
  uniforms: ({ progress, width, height, direction }) => ({
    progress: transitionProgressEasing(progress),
    width,
    height,
    direction,
  }),
  shader: /* wgsl */ `${CLIP_CARD_WGSL}
@fragment fn cardFlipFragment(in: VertexOutput) -> @location(0) vec4f {
  let size = frameSize();
  let turn = select(1.0, -1.0, look.direction == 1.0 || look.direction == 3.0);
  let angle = look.progress * PI * turn;
  return clipCard(in.position.xy, size / 2.0, size / 2.0, angle, 2.5 * size.x, look.direction >= 2.0);
}
`,
})

/**
 * Each pixel finds its slat first: at width 1000 with 5 slats, x 450 is in slat 2, with centre 500
 * and half size 100. From the right, slat 0 has order 4 and turns last. Progress goes in without
 * easing, since staggered times each slat. The mix calls change only the axis across the slats;
 * the other keeps the frame's full size.
 */
export const blinds = defineLook({
  id: 'blinds',
  name: 'Blinds',
  category: 'custom',
  hasDirection: true,
  settings: transitionParamResolvers.blinds,
  shader: /* wgsl */ `${CLIP_CARD_WGSL}
@fragment fn blindsFragment(in: VertexOutput) -> @location(0) vec4f {
  let size = frameSize();
  let crosswise = look.direction >= 2.0;
  let back = look.direction == 1.0 || look.direction == 3.0;
  let along = select(vec2f(1, 0), vec2f(0, 1), crosswise);
  let count = max(look.slats, 1.0);
  let slat = dot(size, along) / count;
  let index = floor(dot(in.position.xy, along) / slat);
  let order = select(index, count - 1.0 - index, back);
  let progress = staggered(look.progress, order / max(count - 1.0, 1.0), look.stagger);
  let centre = mix(size / 2.0, vec2f((index + 0.5) * slat), along);
  let extent = mix(size / 2.0, vec2f(slat / 2.0), along);
  let angle = progress * PI * select(1.0, -1.0, back);
  return clipCard(in.position.xy, centre, extent, angle, 3.0 * slat, crosswise);
}
`,
})
