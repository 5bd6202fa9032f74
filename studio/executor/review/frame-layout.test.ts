/*
 * Feeds hand-built frames to the layout review and checks the codes or messages that come back.
 * The builders supply defaults that raise no finding in the middle of the frame, so a case states
 * just the fields it is about. Many cases compare the complete list of codes, so a rule that
 * starts to fire on the defaults will fail them too. Positions and sizes sit close to the rules'
 * limits, and a change to a threshold usually means new numbers here.
 */
import { describe, expect, it } from 'vitest'
import type { InspectedLayer, InspectedText, LayoutFrame } from '../records'
import { layoutReportText, reviewLayout } from './frame-layout'

const TEXT: InspectedText = {
  words: 2,
  fontSizePx: 60,
  lines: 1,
  lastLineWords: 2,
  grewBy: 0,
  overflowX: 0,
  brokenWords: [],
  hiddenLines: 0,
  families: ['Inter'],
}

type Box = [left: number, top: number, width: number, height: number]

/**
 * `fields` is spread last and can override anything, bounds included. The cast hides missing
 * fields from the type checker, so a newly required one must be added here by hand.
 */
function layer(id: string, [left, top, width, height]: Box, fields: Partial<InspectedLayer> = {}) {
  const bounds = { left, top, width, height }
  const timing = { from: 0, durationInFrames: 150 }
  return {
    id,
    type: 'shape',
    name: id,
    bounds,
    ...timing,
    z: 1,
    opacity: 1,
    scope: '',
    ...fields,
  } as InspectedLayer
}

/**
 * `facts` changes single values of TEXT, whereas a `text` inside `fields` would replace the merged
 * object whole.
 */
function text(
  id: string,
  box: Box,
  facts: Partial<InspectedText> = {},
  fields: Partial<InspectedLayer> = {},
) {
  return layer(id, box, { type: 'text', text: { ...TEXT, ...facts }, ...fields })
}

/**
 * The safe area leaves 5 % free on each side: 96 of 1920 and 54 of 1080.
 */
function frameOf(layers: InspectedLayer[], fields: Partial<LayoutFrame> = {}): LayoutFrame {
  const canvas = { width: 1920, height: 1080, fps: 30 }
  const rect = { left: 96, top: 54, width: 1728, height: 972 }
  return {
    frame: 12,
    canvas,
    safeArea: { name: 'title', rect },
    layers,
    backgrounds: new Map(),
    visibility: new Map(),
    ...fields,
  }
}

/**
 * Gives strings such as `a small_text`, in the order the review returns them.
 */
function codesOf(layers: InspectedLayer[], fields?: Partial<LayoutFrame>): string[] {
  return reviewLayout(frameOf(layers, fields)).map(({ itemId, code }) => `${itemId} ${code}`)
}

/**
 * Centred at 520, against an optical centre of 491.4 in the default safe area. The 28.6 px between
 * them is well under the 116.6 px allowed, so the balance check stays quiet.
 */
const MIDDLE: Box = [700, 480, 500, 80]

describe('a layer', () => {
  // Each row expects the full list of codes: words cut by the frame give `cut_off` without
  // `outside_safe_area` beside it, and words on their way in are judged at `rest`.
  it.each<[string, InspectedLayer, string[]]>([
    ['words in the middle', text('a', MIDDLE), []],
    ['words partly out of the frame', text('a', [-40, 480, 500, 80]), ['a cut_off']],
    ['words near the edge', text('a', [40, 480, 500, 80]), ['a outside_safe_area']],
    ['words on their way in', text('a', [-600, 480, 500, 80], {}, { rest: layer('', MIDDLE).bounds }), []],
    ['a shape that runs off the edge', layer('a', [1500, 300, 900, 500]), []],
    ['a layer outside', layer('a', [2000, 300, 100, 100]), ['a off_screen']],
    [
      'a layer behind the camera',
      text('a', MIDDLE, { fontSizePx: 5 }, { projected: { behindCamera: true, nearClipped: false } }),
      ['a behind_camera'],
    ],
    ['small words', text('a', MIDDLE, { fontSizePx: 20 }), ['a small_text']],
    [
      'a title that ends on one word',
      text('a', MIDDLE, { lines: 2, words: 5, lastLineWords: 1 }),
      ['a text_widow'],
    ],
    [
      'a last line that the copy set',
      text('a', MIDDLE, { lines: 2, words: 5, lastLineWords: 1, deliberateLastLine: true }),
      [],
    ],
  ])('judges %s', (_, judged, codes) => {
    expect(codesOf([judged])).toEqual(codes)
  })

  // At 30 fps, 60 frames are 2.0 s. The last row has exactly the 0.6 s that two words need, which
  // is enough.
  it.each([
    [4, 60, 'is on screen 2.0 s for 4 words; needs 2.3 s'],
    [2, 15, 'is on screen 0.5 s for 2 words; needs 0.6 s'],
    [2, 18, undefined],
  ])('needs time for %d words', (words, durationInFrames, message) => {
    const [finding] = reviewLayout(frameOf([text('a', MIDDLE, { words }, { durationInFrames })]))
    expect(finding?.message).toBe(message)
  })

  // The fill has luminance 1, so the bright end of the background is the hard one. Rows without a
  // fifth value have a plate with cover 0.
  it.each([
    ['large text needs less', 44, 0.2, []],
    ['smaller text needs more', 40, 0.2, ['a low_contrast']],
    ['any text needs some', 44, 0.5, ['a low_contrast']],
    ['a thin plate helps', 44, 0.5, [], 0.6],
    ['a fainter one does not', 44, 0.5, ['a low_contrast'], 0.2],
  ])('contrasts with what is behind it: %s', (_, fontSizePx, high, codes, cover = 0) => {
    const backgrounds = new Map([['a', { low: 0.1, high }]])
    const facts = { fontSizePx, fillLuminance: 1, plate: { luminance: 0, cover } }
    expect(codesOf([text('a', MIDDLE, facts)], { backgrounds })).toEqual(codes)
  })
})

describe('layers together', () => {
  it.each([
    ['in one composition', 'nest', ['one word_gap']],
    ['in different ones', 'other', []],
  ])('keep a word space %s', (_, scope, codes) => {
    const part = { words: 1, lastLineWords: 1 }
    // The first word ends at 900 and the second starts at 906. That 6 px gap is under the 9 px
    // that 60 px type needs, so the scope alone decides.
    const one = text('one', [700, 480, 200, 60], part, { scope: 'nest' })
    const two = text('two', [906, 480, 200, 60], part, { scope })
    expect(codesOf([one, two])).toEqual(codes)
  })

  it('may be covered up to nine tenths', () => {
    const covered = layer('low', [800, 400, 100, 100])
    const cover = (width: number) => layer('high', [800, 400, width, 100], { z: 2, opaque: true })
    // 89 % stays under the limit, and the 90 % below meets it exactly, which counts as hidden.
    expect(codesOf([covered, cover(89)])).toEqual([])
    const [finding] = reviewLayout(frameOf([covered, cover(90)]))
    expect(finding).toMatchObject({ itemId: 'low', otherItemId: 'high', category: 'composition' })
    expect(finding?.message).toBe('is hidden under "high" (90 % covered)')
    // Neither half reaches the limit alone; together they cover everything.
    const halves = [cover(50), layer('right', [850, 400, 50, 100], { z: 3, opaque: true })]
    expect(codesOf([covered, ...halves])).toEqual(['low occluded'])
  })

  it('tells a frame whose words hang at the top of a vertical video', () => {
    const canvas = { width: 1080, height: 1920, fps: 30 }
    const safeArea = { name: 'tiktok', rect: { left: 65, top: 230, width: 886, height: 1210 } } as const
    // Centred at 380, above the limit of 629.3 for this safe area, with nothing in the band from
    // 1152 to 1440.
    const title = text('title', [140, 300, 700, 160])
    expect(codesOf([title], { canvas, safeArea })).toEqual(['title top_heavy'])
    // The button pulls the weighted centre down to about 704, past the limit, so the check ends
    // before it looks at the band.
    const button = layer('button', [240, 1250, 500, 120])
    expect(codesOf([title, button], { canvas, safeArea })).toEqual([])
  })

  it('leaves a strip of words alone when footage fills the frame', () => {
    // A 120 px strip centred at 140, with 826 px of the safe area empty beneath it.
    const title = text('title', [300, 80, 1200, 120])
    expect(codesOf([title])).toEqual(['title unbalanced'])
    expect(codesOf([layer('film', [0, 0, 1920, 1080], { type: 'video', z: 0 }), title])).toEqual([])
  })

  it('tells marks that touch words from those that belong to them', () => {
    const words = text('words', MIDDLE)
    const edges = ([left, top, width, height]: Box) => ({ left, top, width, height })
    // The pieces default to the box itself; the route below passes its own.
    const arrow = (box: Box, pieces = [box]) => layer('arrow', box, { mark: pieces.map(edges) })
    // Reaches 10 px into the words, which end at 1200, and is too square to pass for an underline.
    expect(codesOf([words, arrow([1190, 440, 100, 100])])).toEqual(['arrow mark_on_text'])
    expect(codesOf([words, arrow([700, 562, 500, 6])])).toEqual([])
    expect(codesOf([words, arrow([680, 460, 540, 120])])).toEqual([])
    // The box around both pieces overlaps the words, but the pieces stay 272 px above and 100 px
    // to the right of them.
    const route: Box[] = [
      [1190, 200, 8, 8],
      [1300, 520, 8, 8],
    ]
    expect(codesOf([words, arrow([1190, 200, 118, 328], route)])).toEqual([])
  })
})

it('finds captions on the words of the video, but not on a plate behind them', () => {
  const captions = [
    { itemId: 'cc', cueId: 'c', bounds: { left: 600, top: 460, width: 700, height: 90 }, boxCentreY: 505 },
  ]
  // Holds the caption box on all sides, so it counts as its plate. The title lies under the
  // caption too, but text is not excused.
  const plate = layer('plate', [500, 400, 900, 200])
  expect(codesOf([plate], { captions })).toEqual([])
  expect(codesOf([text('title', MIDDLE), plate], { captions })).toContain('cc captions_over_content')
})

it('reports a header and one line a problem', () => {
  // The name is cut to 24 characters in the report, and its quotes are escaped.
  const frame = frameOf([
    text('title', MIDDLE, { fontSizePx: 20 }, { name: 'A "quoted" title that runs on' }),
  ])
  // The report tells what it is handed: an empty list reads as no issues, although this frame has
  // one.
  expect(layoutReportText(frame, [])).toBe(
    'layout at frame 12 · 1920x1080 · title safe area · 1 layer · no issues',
  )
  expect(layoutReportText(frame, reviewLayout(frame), (id) => id.slice(0, 3)).split('\n')).toEqual([
    'layout at frame 12 · 1920x1080 · title safe area · 1 layer · 1 issue',
    'tit text "A \\"quoted\\" title that ru" small_text: text is 20 px, below the 24 px minimum for this frame',
  ])
})
