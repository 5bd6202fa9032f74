/*
 * Feeds small SVG texts to the parser and checks the shapes, masks and notes of skipped parts that
 * come back. Where the final look matters, the shapes go on through the layer conversion and are
 * asked for their style in a fixed box. Later cases cover entities, instances and input that is
 * broken or grows without bound, which must either be refused with a clear message or yield no
 * shapes.
 */
import { describe, expect, it } from 'vitest'
import type { ShapeStyle } from '@/document/records'
import { parseSvgDocument } from './svg-document'
import { convertShapeToLayers } from './svg-layers'

/**
 * As large as the drawing that `parse` makes by default, so positions in percent and in pixels
 * agree.
 */
const box = { x: 0, y: 0, width: 100, height: 100 }

/**
 * The content goes in as it stands, so a case can also close the root early or leave elements
 * open.
 */
const parse = (inner: string, attributes = 'width="100" height="100"') =>
  parseSvgDocument(`<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${inner}</svg>`)

/**
 * One shape may become several layers, hence the flat list. The callback hands the paths back
 * unchanged.
 */
const layersOf = (inner: string) =>
  parse(inner).shapes.flatMap((shape, index) => convertShapeToLayers(shape, index, (paths) => [...paths]))

const stylesOf = (inner: string) => layersOf(inner).map((layer) => layer.style(box))

describe('paints', () => {
  // Some rows hide a trap. A closing brace inside a comment must not end a rule, and a print rule
  // must not count. A stop at 30% behind one at 80% moves up to 80. A single dash of 3 under a
  // scale of 2 gives dash and gap of 6 each. With text of 10 around it, 2em is 20, so a stroke of
  // .5em is 10 wide.
  it.each<[string, string, ShapeStyle]>([
    ['black where nothing is set', '<path d="M0 0h9v9z" stroke="red"/>', { fillColor: '#000000' }],
    [
      'the most specific rule, over attributes',
      '<style>rect{fill:red} .a{fill:blue /*}*/} @media print{.a{fill:lime}} #r.a{fill:#0f08}</style><rect id="r" class="a b" fill="pink" width="9" height="9"/>',
      { fillColor: '#00ff0088' },
    ],
    [
      'the style attribute over everything',
      '<style>g > rect{fill:red}</style><g color="teal"><rect style="fill:currentColor" width="9" height="9"/></g>',
      { fillColor: '#008080' },
    ],
    [
      'the place among its siblings',
      '<style>.a:first-of-type{fill:canvastext} .a:last-child{fill:blue}</style><g display="none"/><rect class="a" fill="red" width="9" height="9"/><g/>',
      { fillColor: '#000000' },
    ],
    [
      'the fallback of a pattern',
      '<pattern id="p"/><rect fill="url(#p) gold" width="9" height="9"/>',
      { fillColor: '#ffd700' },
    ],
    [
      'a flat colour for a gradient of one stop',
      '<linearGradient id="g"><stop stop-color="red" stop-opacity="0.5"/></linearGradient><rect fill="url(#g)" width="9" height="9"/>',
      { fillColor: '#ff000080' },
    ],
    [
      'the last stop of a gradient without length',
      '<linearGradient id="g" x1="1" x2="1"><stop stop-color="red"/><stop stop-color="blue"/></linearGradient><rect fill="url(#g)" width="9" height="9"/>',
      { fillColor: '#0000ff' },
    ],
    [
      'stops that never go back',
      '<linearGradient id="s"><stop offset=".8" stop-color="red"/><stop offset="30%"/></linearGradient><linearGradient id="g" href="#s"/><rect fill="url(#g)" width="100" height="100"/>',
      {
        fillType: 'linear',
        gradientAngle: 0,
        gradientCenterX: 50,
        gradientCenterY: 50,
        gradientRadius: 100,
        gradientStops: [
          { position: 80, color: '#ff0000' },
          { position: 80, color: '#000000' },
        ],
      },
    ],
    [
      'dashes in the size of the drawing',
      '<path transform="scale(2)" d="M0 0H9" fill="none" stroke="hsl(120 100% 25%)" stroke-dasharray="3" stroke-width="2"/>',
      { fillEnabled: false, strokeColor: '#008000', strokeWidth: 4, strokeDash: 6, strokeGap: 6 },
    ],
    [
      'a colour of another space',
      '<rect style="fill:#000;fill:color(display-p3 0.8 0.3 0.3)" width="9" height="9"/>',
      { fillColor: '#dd4047' },
    ],
    [
      'the colour before one that nobody can read',
      '<style>g{fill:red}</style><g><rect fill="lch(1 2)" style="fill:lime;fill:light-dark(#fff, #000)" width="9" height="9"/></g>',
      { fillColor: '#00ff00' },
    ],
    [
      'variables and what stands in for them',
      '<style>:root{--a:var(--none, teal)}</style><rect fill="var(--a)" stroke="var(--line-0, #123456)" width="9" height="9"/>',
      { fillColor: '#008080', strokeColor: '#123456' },
    ],
    [
      'what is important, and what has an attribute',
      '<style>rect{fill:red!important} [data-a="b c"][id^=r]{stroke:blue} [id=x]{stroke:red}</style><rect id="r1" data-a="b c" style="fill:lime;/*;*/" width="9" height="9"/>',
      { fillColor: '#ff0000', strokeColor: '#0000ff' },
    ],
    [
      'lengths by the size of the text around',
      '<g font-size="10" style="stroke:red"><path fill="none" font-size="2em" d="M0 0H9" stroke-width=".5em" stroke-dasharray="3 -1"/></g>',
      { strokeWidth: 10 },
    ],
  ])('takes %s', (_, inner, style) => {
    // Looks at the first layer only, and only at the fields that a row names; others may hold
    // anything.
    expect(stylesOf(inner)[0]).toMatchObject(style)
  })

  // The fill needs a closed path and the stroke an open one, so they become two layers. Were each
  // at half opacity, the fill would shine through the stroke; the opacity therefore moves to a
  // group that both share, and each layer keeps 1.
  it('splits an open path with fill and stroke, which fade together', () => {
    const layers = layersOf('<path id="v" d="M0 0L9 9L18 0" stroke="red" opacity=".5"/>')
    expect(layers.map(({ paths, opacity, groups }) => [paths[0]!.closed, opacity, groups])).toEqual([
      [true, 1, [{ key: 'split 0', label: 'v', opacity: 0.5 }]],
      [false, 1, [{ key: 'split 0', label: 'v', opacity: 0.5 }]],
    ])
  })
})

describe('groups and masks', () => {
  const square = '<rect width="20" height="20"/>'

  it('keeps a group only where its layers fade as one', () => {
    // With a single shape inside, fading the group and fading the shape look the same, so the
    // shape takes the 0.5 and no group remains.
    const one = parse(`<g opacity=".5">${square}</g>`).shapes
    expect(one).toMatchObject([{ opacity: 0.5, groups: [] }])
    // The inner group sets nothing and leaves no trace; both squares name only the outer one. The
    // third square stands outside and has none.
    const two = parse(`<g id="pair" opacity=".5"><g>${square}</g>${square}</g><g>${square}</g>`).shapes
    expect(two.map(({ groups }) => groups.map(({ label }) => label))).toEqual([['pair'], ['pair'], []])
    // No group is written here, yet both shapes get one, which keeps the multiplying inside the
    // drawing.
    const blending = parse(`${square}<rect width="9" height="9" style="mix-blend-mode:multiply"/>`).shapes
    expect(blending.map(({ groups }) => groups.length)).toEqual([1, 1])
    // Style sheets alone can set it.
    const plain = parse(`${square}<rect width="9" height="9" mix-blend-mode="multiply"/>`).shapes
    expect(plain.map(({ groups }) => groups.length)).toEqual([0, 0])
  })

  // The last column lists the expected mask modes. Null means that the shape itself is gone, while
  // an empty list means that it stays without a mask, as the clip path covers the whole square.
  it.each<[string, string, unknown]>([
    ['an empty clip path hides', '<clipPath id="c"/>', null],
    ['one around everything goes', '<clipPath id="c"><path d="M-9 -9H90V90H-9z"/></clipPath>', []],
    [
      'a window has a hole',
      '<clipPath id="c"><path clip-rule="evenodd" d="M1 1h18v18h-18z M5 5h9v9h-9z"/></clipPath>',
      ['add', 'subtract'],
    ],
    ['two areas add up', '<clipPath id="c"><circle r="9"/><circle r="9" cx="9"/></clipPath>', ['add', 'add']],
  ])('%s', (_, clip, modes) => {
    const { shapes } = parse(`${clip}<g clip-path="url(#c)">${square}</g>`)
    if (modes === null) expect(shapes).toEqual([])
    else expect(shapes[0]!.masks.flat().map(({ mode }) => mode)).toEqual(modes)
  })

  // The corners as browsers show them.
  it.each([
    [
      'in shares of the box',
      'clipPathUnits="objectBoundingBox" transform="translate(10) scale(.5)"',
      0.5,
      [15, 5],
    ],
    ['about its origin', 'transform="scale(.5)" transform-origin="20 20"', 20, [20, 20]],
  ])('moves a clip path %s', (_, attributes, side, corner) => {
    const clip = `<clipPath id="c" ${attributes}><rect width="${side}" height="${side}"/></clipPath>`
    const { shapes } = parse(`${clip}<rect width="20" height="20" clip-path="url(#c)"/>`)
    // The third vertex is the corner opposite the rectangle's start. In the first row the box
    // applies before the transform: 0.5 of 20 is 10, scaled to 5, then moved to 15 across and 5
    // down. In the second row that corner is the origin of the scaling, so it stays at 20, 20.
    expect(shapes[0]!.masks.flat()[0]!.path.vertices[2]!.position).toEqual(corner)
  })

  // Three fills compete: none where the path is defined, white on the mask, red on the masked
  // group. The path must take the white, since it inherits through the `use` inside the mask; only
  // then does it show the square in full, with opacity 1.
  it('paints the shapes of a mask as whoever refers to them', () => {
    const mask = '<path id="p" d="M1 1h9v9z"/><mask id="m" fill="white"><use href="#p"/></mask>'
    const { shapes, skipped } = parse(`<g fill="none">${mask}<g mask="url(#m)" fill="red">${square}</g></g>`)
    expect(shapes[0]!.masks.flat()).toMatchObject([{ mode: 'add', opacity: 1 }])
    expect(skipped).toEqual([])
  })

  it('cuts what reaches past the picture', () => {
    // The rectangle runs from 50 to 140 in a drawing 100 wide, so its layer needs a mask at the
    // edge.
    const masks = stylesOf('<rect x="50" width="90" height="20"/>')[0]!.masks
    expect(masks).toMatchObject([{ mode: 'add' }])
  })
})

it('reads entities that stand for elements, also inside each other, and ends with those that hold themselves', () => {
  const declared = `<!ENTITY a "<rect width='9' height='9'/>"> <!ENTITY two "&a;<g>&a;</g>"> <!ENTITY two2 "<g/>&two;<g/>">`
  const shapesIn = (content: string, more = '') =>
    parseSvgDocument(`<!DOCTYPE svg [${declared}${more}]><svg>${content}</svg>`).shapes.length
  // One rectangle from `a`, two through `two2` and the one written out make four.
  expect(shapesIn('&a;&two2;<rect width="1" height="1"/>')).toBe(4)
  // The entity that holds itself adds no shape and must not stop the parser, so only the rectangle
  // of `a` counts.
  expect(shapesIn('&a;&self;', `<!ENTITY self "<desc>${'x'.repeat(99)}</desc>&self;">`)).toBe(1)
})

it('reads the entities that old drawing programs declare, within measure', () => {
  const declared = `<!ENTITY st0 "fill:#ff0000;"> <!ENTITY big "${'x'.repeat(1000)}">`
  // Expanded in full, the description alone would hold five million characters. The small style
  // entity must still work beside it.
  const text = `<!DOCTYPE svg [${declared}]><svg><rect id="&big;" style="&st0;" width="9" height="9"/><!-- --><desc>${'&big;'.repeat(5000)}</desc></svg>`
  expect(parseSvgDocument(text).shapes[0]!.fill).toEqual({ type: 'color', color: [1, 0, 0, 1] })
})

it('draws instances, each in its own viewport', () => {
  const symbol = '<symbol id="s" viewBox="0 0 10 10"><rect width="10" height="10"/></symbol>'
  const { shapes } = parse(`${symbol}<use xlink:href="#s" x="20" width="50" height="50" fill="red"/>`)
  // A view box of 10 shown at 50 scales by five, and `x` moves it by 20, so the square spans 20 to
  // 70 across and 0 to 50 down.
  expect(shapes[0]!.paths[0]!.vertices.map(({ position }) => position)).toEqual([
    ...[
      [20, 0],
      [70, 0],
      [70, 50],
      [20, 50],
    ],
  ])
  // The symbol sets no fill; the red comes from the `use`.
  expect(shapes[0]!.fill).toEqual({ type: 'color', color: [1, 0, 0, 1] })
})

it('names what it leaves out, once', () => {
  const { shapes, skipped } = parse(
    '<text>a</text><text>b</text><path style="clip-path:circle(9px)"/><image href="https://example.com/a.png"/><rect width="9" height="9" filter="url(#f)"/><rect width="0" height="9"/>',
  )
  // The filtered rectangle is still drawn, just without its filter. The path without data and the
  // rectangle without width give neither a shape nor a note, and two texts give one note.
  expect(shapes).toHaveLength(1)
  expect(skipped).toEqual(['text', 'embedded images', 'filters'])
})

describe('hostile files', () => {
  // Each level refers ten times to the one before it, so a short text stands for 10 to the power
  // of 29 rectangles at the last level.
  const nested = Array.from({ length: 30 }, (_, at) =>
    at === 0
      ? '<rect id="u0" width="1" height="1"/>'
      : `<g id="u${at}">${`<use href="#u${at - 1}"/>`.repeat(10)}</g>`,
  ).join('')

  // The last column is a pattern, so a row may accept either of two messages. The shared mask is
  // modest by itself, but 2000 parts for each of 900 rectangles come to 1.8 million.
  it.each([
    ['another root', '<html/>', 'This is not an SVG file.'],
    [
      'references that multiply',
      `<svg width="9" height="9"><defs>${nested}</defs><use href="#u29"/></svg>`,
      'too many|At most',
    ],
    [
      'a long mask that many parts share',
      `<svg><mask id="m">${'<g/>'.repeat(2000)}</mask>${'<rect mask="url(#m)" width="9" height="9"/>'.repeat(900)}</svg>`,
      'too many parts',
    ],
    ['endless nesting', `<svg>${'<g>'.repeat(5000)}</svg>`, 'nested too deeply'],
  ])('refuses %s', (_, text, message) => {
    expect(() => parseSvgDocument(text)).toThrow(new RegExp(message))
  })

  // Unlike the cases above, these must not throw. Nothing in them can be drawn, so an empty list
  // shows that the parser came to its end.
  it.each([
    ['loops', '<g id="a"><use href="#a"/></g><linearGradient id="g" href="#g"/><rect fill="url(#g)"/>'],
    ['open comments and rules', `<style>${'/*'.repeat(50_000)}</style><style>${'a{'.repeat(50_000)}</style>`],
    ['many declarations', '<!>'.repeat(500_000)],
    ['broken markup', '<rect width=9 <<g></svg></g></g> &nope; <path d="M0,0,,L"/>'],
  ])('survives %s', (_, inner) => {
    expect(parse(inner).shapes).toEqual([])
  })
})
