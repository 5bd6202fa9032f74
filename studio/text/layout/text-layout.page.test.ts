/*
 * Lays out text in a real page with loaded fonts, so that kerning, joined letters and line breaks
 * come from the browser's own shaping. The fonts are loaded before any case runs, since text
 * measured earlier would get the widths of a fallback font. Expected values are mostly relations
 * between measured widths; fixed numbers appear where font size and box settle them. The last case
 * repeats the layout in a worker and compares it with the page.
 */
import { beforeAll, expect, it } from 'vitest'
import type { TextItem } from '@/document/records'
import { faceVariantsLoaded } from '../fonts/face-variants'
import { loadFonts } from '../fonts/loading'
import { loadTestFont, TEST_FONTS, testFontRecord } from '../test-fonts/font-fixture'
import { textItem } from '../test-fonts/text-fixture'
import { lineClusters } from './clusters'
import { layoutText, sharedTextMeasurer } from './text-layout'

/**
 * Four people held together by three joiners: seven code points, but a single letter to the
 * reader.
 */
const FAMILY = '👨‍👩‍👧‍👦'
const ARABIC = 'مرحبا بالعالم في عام 2026 مرحبا'
const HEBREW = 'שלום עולם 2026 (שלום)'
/**
 * Written without spaces, so places to break can't be found by looking for blanks.
 */
const THAI = 'ภาษาไทยไม่เว้นวรรคระหว่างคำ'

beforeAll(async () => {
  await Promise.all([
    loadFonts(['Inter'], [400, 700]),
    loadTestFont('arabic'),
    loadTestFont('emoji'),
    loadTestFont('hebrew'),
    loadTestFont('thai'),
    loadTestFont('japanese'),
  ])
})

const layOut = (fields: Partial<TextItem>, width = 400, height = 300) =>
  layoutText(textItem(fields), width, height, sharedTextMeasurer()!)

const linesOf = (fields: Partial<TextItem>, width?: number, height?: number) =>
  layOut(fields, width, height).lines.map((line) => line.text)

it('keeps the kerning of a word whose letters change their colour', () => {
  const widthOf = (fields: Partial<TextItem>) => layOut(fields).lines[0]!.width
  const plain = widthOf({ text: 'AVATAR' })
  // Each letter is laid out alone, so no pair is kerned and the sum comes out wider than the word.
  const letterByLetter = [...'AVATAR'].reduce((sum, text) => sum + widthOf({ text }), 0)
  expect(plain).toBeLessThan(letterByLetter - 1)

  const spans = [{ text: 'AVA' }, { text: 'TAR', color: '#ff0000', underline: true }]
  const [line] = layOut({ textSpans: spans, spanLayout: 'inline' }).lines
  // The colour splits the line into two runs, yet both spans share one font and are measured as
  // one piece, which keeps the kerning between the second A and the T.
  expect(line!.width).toBeCloseTo(plain, 3)
  expect(line!.runs.map(({ text, color, underline }) => [text, color, underline])).toEqual([
    ['AVA', '#ffffff', undefined],
    ['TAR', '#ff0000', true],
  ])
  expect(line!.runs[1]!.offsetX).toBeCloseTo(line!.runs[0]!.width, 3)
})

it.each([
  { name: 'arabic' as const, text: ARABIC, order: [' مرحبا', '2026', 'مرحبا بالعالم في عام '] },
  { name: 'hebrew' as const, text: HEBREW, order: [' (שלום)', '2026', 'שלום עולם '] },
])('sets $name from right to left with its numbers from left to right', ({ name, text, order }) => {
  const [line] = layOut({ text, fontFamily: `Test ${name}` }, 1000).lines
  expect(line!.rtl).toBe(true)
  expect(line!.runs.map((run) => run.text)).toEqual(order)
  expect(line!.runs.map((run) => run.rtl)).toEqual([true, false, true])
  const ends = line!.runs.map((run) => run.offsetX + run.width)
  // Runs must adjoin without gaps, and the rightmost must end where the line does.
  expect(ends[0]).toBeCloseTo(line!.runs[1]!.offsetX, 3)
  expect(ends[2]).toBeCloseTo(line!.width, 3)
})

it('gives every joined letter the room of the form that it has between its neighbours', () => {
  const [line] = layOut({ text: 'بببب', fontFamily: 'Test arabic' }).lines
  // Clusters come from the left, which for Arabic means the last letter of the word first.
  const letters = lineClusters(line!, sharedTextMeasurer()!)
  const widths = letters.map(({ width }) => width)
  expect(widths.reduce((sum, width) => sum + width, 0)).toBeCloseTo(line!.width, 3)
  // From the left: the wide last letter, two in the middle, the first.
  expect(widths[0]).toBeGreaterThan(2 * Math.max(...widths.slice(1)))
  const [cut] = layOut({
    textSpans: [{ text: 'بب' }, { text: 'بب', color: '#ff0000' }],
    spanLayout: 'inline',
    fontFamily: 'Test arabic',
  }).lines
  // The leftmost run holds the second span. Its two letters must be as wide as in the uncut word,
  // so a change of colour may not turn them into their separate forms.
  expect(cut!.runs[0]!.width).toBeCloseTo(widths[0]! + widths[1]!, 3)
})

it('breaks lines between words, and inside a word only when it is wider than the box', () => {
  // A hyphen inside a word is a place to break, and it stays at the end of its line.
  expect(linesOf({ text: 'One two-thirds of it' }, 220)).toEqual(['One two-', 'thirds of it'])
  const { lines } = layOut({ text: 'An incomprehensibilities test' }, 200)
  expect(lines[0]!.text).toBe('An ')
  expect(lines.map((line) => line.brokenWord)).toEqual([false, true, true, false])
  // Spaces at the ends of lines are kept in their text, so joining the lines gives back the whole
  // input.
  expect(lines.map((line) => line.text).join('')).toBe('An incomprehensibilities test')
  // The box's width binds only lines that don't end with a space.
  for (const { width, text } of lines) expect(text.endsWith(' ') || width <= 200).toBe(true)
})

it('never cuts a letter that is made of several signs', () => {
  const [pair] = layOut({ text: '👩‍👧', fontFamily: 'Test emoji' }).lines
  // The joined pair is as wide as a single figure, which shows that it was measured as one sign.
  expect(pair!.width).toBeCloseTo(layOut({ text: '👩', fontFamily: 'Test emoji' }).lines[0]!.width, 3)
  expect(lineClusters(pair!, sharedTextMeasurer()!)).toHaveLength(1)
  // A box of 10 px is too narrow for even one family; each still gets a line to itself whole.
  expect(linesOf({ text: FAMILY.repeat(3) }, 10)).toEqual([FAMILY, FAMILY, FAMILY])
  // The cut line may begin with the complete family or be down to its ellipsis, but must not begin
  // with a part of the family.
  expect(linesOf({ text: `${FAMILY} e\u0301e\u0301`, maxLines: 1 }, 60).join('')).toMatch(/^(👨‍👩‍👧‍👦|…)/u)
})

it('breaks Thai between its words and Japanese before no full stop', () => {
  const thai = linesOf({ text: THAI, fontFamily: 'Test thai' }, 150)
  expect(thai.length).toBeGreaterThan(1)
  // The browser's own word segmenter serves as the measure here: every line has to start at the
  // index of a word.
  const words = [...new Intl.Segmenter('th', { granularity: 'word' }).segment(THAI)].map(({ index }) => index)
  let start = 0
  for (const line of thai) {
    expect(words).toContain(start)
    // Adding up lengths gives the next line's start only because lines keep all their characters.
    start += line.length
  }
  // Three letters of 40 px would fit into 120, but then the full stop would begin the second line,
  // so the third letter moves down with it.
  expect(linesOf({ text: '縦書き。見本。', fontFamily: 'Test japanese' }, 120)).toEqual([
    '縦書',
    'き。見',
    '本。',
  ])
})

it('ends a text that is cut with an ellipsis that fits', () => {
  const text = 'one two three four five six seven eight nine ten'
  const cut = layOut({ text, maxLines: 2 }, 200)
  expect(cut.lines).toHaveLength(2)
  // No space may be left between the last letter and the ellipsis.
  expect(cut.lines[1]!.text).toMatch(/\S…$/)
  expect(cut.lines[1]!.width).toBeLessThanOrEqual(200)
  const all = linesOf({ text }, 200)
  // Hidden lines are counted against the uncut text at the same width.
  expect(cut.hiddenLines).toBe(all.length - 2)
  expect(linesOf({ text, maxLines: 2, textOverflow: 'clip' }, 200)).toEqual(all.slice(0, 2))
  // Where not even the ellipsis fits, it is set all the same, so the line doesn't end up empty.
  expect(linesOf({ text, maxLines: 1 }, 2)).toEqual(['…'])
})

it('shrinks letters and their spacing together until whole lines fit', () => {
  const fields: Partial<TextItem> = {
    text: 'A headline that is far too long for its little box',
    textFit: 'shrink',
    letterSpacing: 4,
  }
  const { fitScale, totalHeight, hiddenLines, lines } = layOut(fields, 300, 100)
  expect(fitScale).toBeLessThan(1)
  // The small allowance is for rounding in the search for a scale.
  expect(totalHeight).toBeLessThanOrEqual(100.01)
  expect(hiddenLines).toBe(0)
  // The spacing of 4 shrinks by the same factor as the font.
  expect(lines[0]!.letterSpacing).toBeCloseTo(4 * fitScale, 5)
  // With a floor of 30 for the font size the text can't shrink far enough, so lines are hidden
  // instead.
  const least = layOut({ ...fields, minFontSize: 30 }, 300, 100)
  expect(least.lines[0]!.fontSize).toBeCloseTo(30, 5)
  expect(least.hiddenLines).toBeGreaterThan(0)
})

it('evens out the lines of a title and stretches those of a paragraph', () => {
  const text = 'A title that would end in one word'
  const lastWidth = (textWrap: 'wrap' | 'balance') => layOut({ text, textWrap }, 560).lines.at(-1)!.width
  expect(lastWidth('balance')).toBeGreaterThan(2 * lastWidth('wrap'))

  const { lines } = layOut({ text: 'one two three four five six', textAlign: 'justify' }, 220)
  expect(lines.length).toBeGreaterThan(1)
  // The last line is left out, since it isn't stretched.
  for (const line of lines.slice(0, -1)) {
    const last = line.runs.at(-1)!
    // A space at the end of a stretched line would take up room at the edge, and the last letter
    // would miss the 220 px.
    expect(last.text).toMatch(/\S$/)
    expect(last.offsetX + last.width).toBeCloseTo(220, 3)
  }
  expect(lines.at(-1)!.width).toBeLessThan(220)
})

it('keeps the line height of small capitals that of the letters around them', () => {
  const capitals = layOut({ text: 'Ab', caps: 'small-caps' })
  // The small letter becomes a capital at 0.7 of the size, 28 of 40, in a run of its own.
  expect(capitals.lines[0]!.runs.map(({ text, fontSize }) => [text, fontSize])).toEqual([
    ['A', 40],
    ['B', 28],
  ])
  expect(capitals.totalHeight).toBeCloseTo(layOut({ text: 'Ab' }).totalHeight, 3)
})

it('stands Japanese upright in columns from the right and turns Latin', () => {
  const fields = {
    text: '縦書き2026AB\n12月。',
    fontFamily: 'Test japanese',
    writingMode: 'vertical-rl' as const,
    textCombineUpright: 2 as const,
  }
  const { lines } = layOut(fields, 200, 400)
  // Columns are 48 px apart, and the first has its middle 24 px from the right edge: 200 - 24 =
  // 176, then 176 - 48 = 128.
  expect(lines.map((line) => line.columnX)).toEqual([176, 128])
  const upright = lines.map((line) => line.runs.map((run) => [run.text, run.vertical?.upright]))
  expect(upright).toEqual([
    [
      ['縦書き', true],
      ['2026AB', false],
    ],
    [['12月。', true]],
  ])
  // The two digits share one cell, which makes three cells of 40 px and a width of 120 along the
  // column.
  expect(lines[1]!.runs[0]!.vertical!.clusters).toHaveLength(3)
  expect(lines[1]!.width).toBe(120)

  // The dots of an ellipsis stand below each other.
  const [cut] = layOut({ ...fields, text: '縦書き縦書き', maxLines: 1 }, 200, 130).lines
  expect(cut!.runs.map(({ text, vertical }) => [text, vertical?.upright])).toEqual([
    ['縦書', true],
    ['…', false],
  ])
})

it('breaks the same lines in the same fonts in a worker as in the page', async () => {
  const items = [
    textItem({ text: 'The same lines in the preview, in an export and in a worker.' }),
    textItem({ text: ARABIC, fontFamily: 'Test arabic' }),
    textItem({ text: THAI, fontFamily: 'Test thai' }),
    textItem({ text: '縦（書）き', fontFamily: 'Test japanese', writingMode: 'vertical-rl' }),
    textItem({ text: '1111', fontFeatures: { tnum: 1 } }),
  ]
  const worker = new Worker(new URL('./layout.test-worker.ts', import.meta.url), { type: 'module' })
  // The handlers are set before the message is posted, and an error in the worker rejects the
  // promise, so it fails the case instead of leaving it waiting.
  const answer = new Promise((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = reject
  })
  const fonts = (['arabic', 'thai', 'japanese'] as const).map((name) => ({
    ...testFontRecord(name),
    url: new URL(TEST_FONTS[name], location.href).href,
  }))
  worker.postMessage({ items, fonts, width: 230 })
  const layOutHere = () =>
    items.map((item) =>
      layoutText(item, 230, 400, sharedTextMeasurer()!).lines.map(({ text, width, runs }) => [
        text,
        width,
        runs.map(({ font }) => font.family),
      ]),
    )
  // The result of this pass is dropped: it runs first so that the faces it asks for can be
  // awaited, and only the second pass is compared.
  layOutHere()
  await faceVariantsLoaded()
  // Widths are compared without tolerance, along with texts and font families.
  expect(await answer).toEqual(layOutHere())
  worker.terminate()
})
