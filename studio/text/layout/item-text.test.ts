/*
 * Checks how a text item becomes the style and spans used for layout: at a given frame with
 * keyframes applied, and at rest with stored values brought into range. Most cases run through one
 * helper that evaluates an item with a few animated lanes.
 */
import { expect, it } from 'vitest'
import type { ItemKeyframes, TextItem } from '@/document/records'
import { textItem } from '../test-fonts/text-fixture'
import { applyTextCaps } from './caps'
import { evaluateTextStyleAtFrame, resolveTextLayoutStyle, resolveTextSpans } from './item-text'

/**
 * Runs linearly over frames 0 to 10, so frame 5 gives the middle value and frame 10 the last.
 */
const lane = (property: string, from: number, to: number) => ({
  property,
  keyframes: [
    { id: 'a', frame: 0, value: from, easing: 'linear' as const },
    { id: 'b', frame: 10, value: to, easing: 'linear' as const },
  ],
})
const evaluate = (fields: Partial<TextItem>, frame: number, ...properties: ItemKeyframes['properties']) =>
  evaluateTextStyleAtFrame(textItem(fields), { itemId: 'title', properties }, frame, { fps: 30 })

it('scales all sizes by the animated style scale but those with keys of their own', () => {
  const fields: Partial<TextItem> = {
    textStyleScale: 2,
    fontSize: 40,
    letterSpacing: 2,
    stroke: { width: 3, color: '#000000' },
    textSpans: [{ text: 'a', fontSize: 20 }, { text: 'b' }],
  }
  // The stored scale is 2 and the lane reaches 4, so sizes grow by 4 / 2: 40 becomes 80 and the
  // stroke 3 becomes 6. A span without a size stays without one.
  const scaled = evaluate(fields, 10, lane('textStyleScale', 2, 4))
  expect(scaled).toMatchObject({ fontSize: 80, letterSpacing: 4, stroke: { width: 6 } })
  expect(scaled.textSpans!.map((span) => span.fontSize)).toEqual([40, undefined])
  // A lane for the font size gives the final value, 30, which is not scaled again, while the
  // letter spacing still follows the scale.
  const keyed = evaluate(fields, 10, lane('textStyleScale', 2, 4), lane('fontSize', 10, 30))
  expect(keyed).toMatchObject({ fontSize: 30, letterSpacing: 4 })
})

it('shows the words and the number of the frame', () => {
  // A change counts from its own frame on: frame 4 still shows the first words, frame 5 the new
  // ones.
  const textChanges = [{ id: 'c', frame: 5, text: 'later' }]
  expect(evaluate({ text: 'first', textChanges }, 4).text).toBe('first')
  expect(evaluate({ text: 'first', textChanges }, 5).text).toBe('later')
  // The counter takes the place of the item's words. Halfway from 0 to 100 it shows 50, and
  // tabular digits are switched on.
  const counted = evaluate({ text: 'words', textCounter: { suffix: '%' } }, 5, lane('counterValue', 0, 100))
  expect(counted.text).toBe('50%')
  expect(counted.fontFeatures).toEqual({ tnum: 1 })
})

it('finds the animator of a lane whose ids hold colons', () => {
  const selector = {
    id: 'sel:1',
    type: 'range' as const,
    mode: 'add' as const,
    basedOn: 'words' as const,
    units: 'percentage' as const,
    start: 0,
    end: 100,
    offset: 0,
    amount: 100,
    shape: 'square' as const,
    smoothness: 100,
    easeHigh: 0,
    easeLow: 0,
  }
  // Both ids contain colons, so cutting a lane name at each colon would find the wrong animator.
  const textAnimators = [{ id: 'a:b', name: 'A', enabled: true, properties: {}, selectors: [selector] }]
  const moved = evaluate(
    { textAnimators },
    10,
    lane('textAnimator:a:b:rotation', 0, 90),
    lane('textAnimator:a:b:selector:sel:1:start', 0, 50),
    lane('textAnimator:a:rotation', 0, 10),
  )
  expect(moved.textAnimators![0]).toMatchObject({ properties: { rotation: 90 }, selectors: [{ start: 50 }] })
})

it('fills in every field of a style whatever is stored', () => {
  // Negative spacing and padding become 0, the smallest font size is raised to 12, and 2.7 lines
  // are cut to 2. Half a line would leave none, which means no limit.
  const style = resolveTextLayoutStyle(
    textItem({ paragraphSpacing: -5, minFontSize: 0, maxLines: 2.7, textPadding: -1 }),
  )
  expect(style).toMatchObject({ paragraphSpacing: 0, minFontSize: 12, maxLines: 2, textPadding: 0 })
  expect(resolveTextLayoutStyle(textItem({ maxLines: 0.5 })).maxLines).toBeUndefined()
})

it('lays the features and axes of a span over those of its item', () => {
  const [span] = resolveTextSpans(
    textItem({
      fontFeatures: { liga: 1, tnum: 1 },
      fontAxes: { wght: 650 },
      textSpans: [{ text: 'a', fontFeatures: { liga: 0 }, fontFamily: 'A "quoted" name' }],
    }),
    { canvasVariants: false },
  )
  // The span's liga wins, while tnum comes through from the item. The weight axis also sets the
  // font weight.
  expect(span).toMatchObject({ fontFeatures: { liga: 0, tnum: 1 }, fontWeight: 650 })
  // Quotes in a family name are escaped, or they would end the name early in the font string.
  expect(span!.cssFont).toBe('normal 650 40px "A \\"quoted\\" name", "Inter", sans-serif')
})

// Turkish capitals keep the dot on İ. The first row expects them without a language set, from a
// text that contains ı and ş; "sinema" has no such letters and needs the language, and "cinema"
// gets the plain I.
it.each([
  ['istanbul ışıkları', undefined, 'İSTANBUL IŞIKLARI'],
  ['sinema', 'tr', 'SİNEMA'],
  ['cinema', undefined, 'CINEMA'],
] as const)('writes %s in the capitals of its language', (text, textLanguage, capitals) => {
  const spans = resolveTextSpans(textItem({ text, textLanguage, caps: 'all-caps' }))
  // One style index for each unit of the text, all pointing to the first span.
  const paragraph = { text, styles: Array(text.length).fill(0), span: 0 }
  expect(applyTextCaps([paragraph], spans).paragraphs[0]!.text).toBe(capitals)
})
