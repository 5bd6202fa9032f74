/*
 * Draws the layer as a grid of cards that flip in a chosen order. For a pixel, the fragment
 * function adds up its home card and the neighbours around it. cardAt gives a card a time window
 * from its order and a turn between 0 and PI, then turnedCard traces the pixel back through the
 * perspective to a point on the card. That point is read from the input, or from the back layer
 * after a quarter turn, and weighted by cover. The sum is premultiplied, so it is divided by its
 * alpha at the end.
 */
import { NO_WRAP, SAMPLE_WGSL } from '../distort/warp-sampling'
import { LAYER_INPUT_WGSL } from '../layer-input'
import { packedEffect } from '../packed-effect'
import { layerParam, numberParam, seedParam, selectParam } from '../param-specs'
import { completionParam } from './wipe'

/** What a pixel shows of a card that turns about its vertical or, crosswise, its horizontal axis. */
const CARD_TURN_WGSL = /* wgsl */ `
struct CardPoint { source: vec2f, cover: f32, back: bool }

fn turnedCard(local: vec2f, halfSize: vec2f, turn: f32, camera: f32, crosswise: bool) -> CardPoint {
  let isBack = abs(turn) >= PI / 2.0;
  let angle = turn - select(0.0, PI * sign(turn), isBack);
  let hidden = CardPoint(vec2f(0), 0.0, isBack);
  if (abs(cos(angle)) < 0.001) { return hidden; }
  let offset = select(local, local.yx, crosswise);
  let size = select(halfSize, halfSize.yx, crosswise);
  let divisor = camera * cos(angle) - offset.x * sin(angle);
  if (divisor <= 0.0) { return hidden; }
  let x = offset.x * camera / divisor;
  let depth = camera + x * sin(angle);
  let place = vec2f(x, offset.y * depth / camera);
  let scale = vec2f(camera * camera * cos(angle) / (depth * depth), camera / depth);
  let cover = clamp((size - abs(place)) * scale + 0.5, vec2f(0), vec2f(1));
  return CardPoint(select(place, place.yx, crosswise), cover.x * cover.y, isBack);
}
`

/** Cuts the layer into cards that turn over one after the other, to another layer on their backs or to nothing. */
export const cardWipe = packedEffect({
  id: 'gpu-card-wipe',
  name: 'Card Wipe',
  category: 'transition',
  params: {
    completion: completionParam,
    transitionWidth: numberParam('Transition Width', 50, 1, 100),
    backLayer: layerParam('Back Layer'),
    rows: { ...numberParam('Rows', 6, 1, 100), animatable: false },
    columns: { ...numberParam('Columns', 10, 1, 100), animatable: false },
    flipAxis: selectParam('Flip Axis', [
      ['vertical', 'Vertical'],
      ['horizontal', 'Horizontal'],
      ['random', 'Random'],
    ]),
    flipOrder: selectParam('Flip Order', [
      ['leftToRight', 'Left to Right'],
      ['rightToLeft', 'Right to Left'],
      ['topToBottom', 'Top to Bottom'],
      ['bottomToTop', 'Bottom to Top'],
      ['topLeftToBottomRight', 'Top Left to Bottom Right'],
      ['random', 'Random'],
    ]),
    seed: seedParam,
  },
  layerInput: 'backLayer',
  entryPoint: 'cardWipeFragment',
  // The eight floats must keep the field order of the struct Cards, with columns ahead of rows
  // although the controls list rows first. The shader compares both indexes with positions in the
  // option lists, so 1 is horizontal for the axis and right to left for the order. Whole numbers
  // of columns and rows keep partial cards out of the grid. The longer side is the camera
  // distance: at 1920 by 1080 with 10 columns, a card's edges lie 96 pixels from its axis, so near
  // a quarter turn their depths approach 1824 and 2016.
  pack: ({ limited, share, index }, width, height) => [
    ...[share('completion'), share('transitionWidth')],
    ...[Math.round(limited('columns')), Math.round(limited('rows'))],
    ...[index('flipAxis'), index('flipOrder'), Math.round(limited('seed')), Math.max(width, height)],
  ],
  shader: /* wgsl */ `${SAMPLE_WGSL}${LAYER_INPUT_WGSL}${CARD_TURN_WGSL}
struct Cards {
  completion: f32, width: f32, columns: f32, rows: f32,
  axis: f32, order: f32, seed: f32, camera: f32,
}
@group(0) @binding(2) var<uniform> cards: Cards;

fn randomOf(card: vec2f, salt: u32) -> f32 {
  return unitHash(pcgHash(u32(card.x) ^ pcgHash(u32(card.y) ^ seedHash(u32(cards.seed) + salt))));
}

/** 0 for the card that turns first, 1 for the last one. */
fn orderOf(card: vec2f) -> f32 {
  let last = vec2f(cards.columns, cards.rows) - 1.0;
  let place = card / max(last, vec2f(1));
  switch u32(cards.order) {
    case 1 { return 1.0 - place.x; }
    case 2 { return place.y; }
    case 3 { return 1.0 - place.y; }
    case 4 { return (card.x + card.y) / max(last.x + last.y, 1.0); }
    case 5 { return randomOf(card, 0u); }
    default { return place.x; }
  }
}

fn cardAt(card: vec2f, position: vec2f) -> vec4f {
  let size = vec2f(textureDimensions(inputTexture)) / vec2f(cards.columns, cards.rows);
  let middle = (card + 0.5) * size;
  let start = orderOf(card);
  let turn = PI * softStep(start, start + cards.width, cards.completion * (1.0 + cards.width));
  let crosswise = cards.axis == 1.0 || (cards.axis == 2.0 && randomOf(card, 10000u) < 0.5);
  let point = turnedCard(position - middle, size / 2.0, turn, cards.camera, crosswise);
  if (point.cover <= 0.0) { return vec4f(0); }
  if (point.back) { return premultipliedSample(layerTexture, middle + point.source, ${NO_WRAP}) * point.cover; }
  return premultipliedSample(inputTexture, middle + point.source, ${NO_WRAP}) * point.cover;
}

/** A turning card reaches over its neighbours; where cards share a pixel, their covers add up. */
@fragment fn cardWipeFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  if (cards.completion <= 0.0) { return textureLoad(inputTexture, vec2i(position), 0); }
  let grid = vec2f(cards.columns, cards.rows);
  let home = floor(input.uv * grid);
  var sum = vec4f(0);
  for (var y = -1.0; y <= 1.0; y += 1.0) {
    for (var x = -1.0; x <= 1.0; x += 1.0) {
      let card = home + vec2f(x, y);
      if (all(card >= vec2f(0)) && all(card < grid)) { sum += cardAt(card, position); }
    }
  }
  if (sum.a <= 0.0) { return vec4f(0); }
  return vec4f(min(sum.rgb / sum.a, vec3f(1)), min(sum.a, 1.0));
}
`,
})
