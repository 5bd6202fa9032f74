/*
 * Checks the scene search in three parts: ranking by words, ranking by vectors and palettes, and
 * the naming of colours. The entries are tiny and the vectors have two dimensions, so each
 * expected score can be worked out by hand from the thresholds in `scene-search`. Many cases sit
 * close to either side of a limit, so changing a threshold there is likely to need new rows here.
 */
import { describe, expect, test } from 'vitest'
import { hexToRgbUnit, labOf } from '@/base/color'
import {
  findMatchSpans,
  isCalled,
  matchesColorFamily,
  rankKeywordMatches,
  rankSemanticMatches,
  type SceneSearchEntry,
} from './scene-search'

/**
 * The id also serves as the file name, so ties sort by id unless a test overrides `mediaFileName`.
 */
const entry = (id: string, text: string, fields: Partial<SceneSearchEntry> = {}): SceneSearchEntry => ({
  id,
  mediaId: id,
  mediaFileName: `${id}.mp4`,
  timeSec: 0,
  text,
  ...fields,
})
const idsOf = (matches: readonly { id: string }[]) => matches.map(({ id }) => id)
/**
 * Does not normalise: the values passed must already have length one.
 */
const unit = (...values: number[]) => Float32Array.from(values)
/** A vector with this cosine to `unit(1, 0)`. */
const at = (cosine: number) => unit(cosine, Math.sqrt(1 - cosine ** 2))

describe('words', () => {
  test('are marked where they stand, those that touch as one', () => {
    // Ends are excluded. The space between 5 and 6 keeps the first two spans apart.
    expect(findMatchSpans('A red car, Red light', ['red', 'car'])).toEqual([
      [2, 5],
      [6, 9],
      [11, 14],
    ])
    // `red` ends at 3, where `car` starts, so they merge.
    expect(findMatchSpans('redcar', ['car', 'red'])).toEqual([[0, 6]])
    expect(findMatchSpans('aaa', ['aa', ''])).toEqual([[0, 2]])
    // Positions count in the original text, where the ligature is one character, whatever its
    // folded length.
    expect(findMatchSpans('ﬁne ＲＥＤ', ['red'])).toEqual([[4, 7]])
  })

  // One word of three gives 0.33, below the threshold of 0.5, so nothing is found and the score
  // reads 0. In the third row 2/2 plus the phrase bonus of 0.25 is capped at 1.
  test.each([
    ['red car driving', 'A red house.', 0],
    ['red car driving', 'A red car.', 2 / 3],
    ['red car', 'A ＲＥＤ car drives.', 1],
    ['ｒｅｄ', 'The red-green light', 1],
  ])('"%s" in "%s"', (query, text, score) => {
    const [found] = rankKeywordMatches(query, [entry('a', text)])
    expect(found?.score ?? 0).toBeCloseTo(score)
  })

  test('rank by how many are there; ties by file name, then time', () => {
    const entries = [
      entry('b', 'a dog', { timeSec: 4 }),
      entry('sea', 'a boat at sea'),
      entry('a', 'a dog'),
      entry('both', 'a wet dog at the beach'),
      entry('b2', 'a dog', { mediaFileName: 'b.mp4', timeSec: 1 }),
    ]
    // Only `dog` and `beach` count as words here. `both` scores 1, the other dogs 1/2, which just
    // reaches the threshold, and `sea` drops out.
    expect(idsOf(rankKeywordMatches('The dog at the beach!', entries))).toEqual(['both', 'a', 'b2', 'b'])
    expect(rankKeywordMatches(' … ', entries)).toMatchObject(
      entries.map(({ id }) => ({ id, score: 0, matchSpans: [], signals: { ranker: 'keyword' } })),
    )
  })
})

describe('meaning', () => {
  // The columns are the text cosine, the image cosine and whether the entry is found. Text passes
  // at 0.3 and is strong at 0.5; a picture passes at 0.24 and is strong at 0.28. So 0.4 fails
  // beside a picture of 0.2, though 0.31 is enough without one.
  test.each([
    ['both pass', 0.35, 0.25, true],
    ['a strong description', 0.6, 0.1, true],
    ['a strong picture', 0.1, 0.3, true],
    ['the description falls short', 0.29, 0.25, false],
    ['the picture falls short', 0.4, 0.2, false],
    ['a description alone', 0.31, null, true],
    ['a picture alone that passes', null, 0.25, false],
    ['a picture alone that is strong', null, 0.3, true],
    ['nothing to compare', null, null, false],
  ])('%s', (_, text, image, isFound) => {
    // A null leaves the vector out of its map, which means no score at all rather than a score of
    // 0.
    const found = rankSemanticMatches(
      unit(1, 0),
      [entry('a', '')],
      new Map(text === null ? [] : [['a', at(text)]]),
      {
        queryImageEmbedding: unit(1, 0),
        imageEmbeddings: new Map(image === null ? [] : [['a', at(image)]]),
      },
    )
    expect(found.length).toBe(isFound ? 1 : 0)
  })

  test('a colour finds what the words miss, and alone it is all that counts', () => {
    const red = [{ l: 50, a: 70, b: 50, weight: 0.5 }]
    const blue = [{ l: 40, a: 40, b: -80, weight: 0.9 }]
    const entries = [entry('red', ''), entry('blue', ''), entry('none', '')]
    const texts = new Map([['none', at(0.9)]])
    const palettes = new Map([
      ['red', red],
      ['blue', blue],
    ])
    const search = (query: string) => rankSemanticMatches(unit(1, 0), entries, texts, { query, palettes })
    // Half the picture is red, giving 0.3 + 0.4 × 0.5 = 0.5, which ranks below the text score of
    // 0.9.
    expect(idsOf(search('a red car'))).toEqual(['none', 'red'])
    // `colours` is a filler, so only a colour word remains and the text vectors are ignored:
    // `none` disappears.
    expect(search('red colours')).toMatchObject([{ id: 'red', signals: { colorMatch: 'red' } }])

    const near = rankSemanticMatches(unit(1, 0), entries, texts, { palettes, referencePalette: red })
    expect(near).toMatchObject([{ id: 'red', score: 1, signals: { paletteDistance: 0 } }])
  })
})

// These colours are already in wheel hues, with no CIELAB conversion. The orange and brown row
// lies near 30° with a lightness below 50, so both names fit; 85° falls in the gap between yellow
// and green. `constructor` guards against names inherited from objects.
test.each([
  ['black', { l: 20, a: 19, b: 0 }, true],
  ['black', { l: 20, a: 21, b: 0 }, false],
  ['red', { l: 50, a: 9, b: 0 }, false],
  ['orange', { l: 40, a: 26, b: 15 }, true],
  ['brown', { l: 40, a: 26, b: 15 }, true],
  ['yellow', { l: 60, a: 2.6, b: 30 }, false],
  ['green', { l: 60, a: 2.6, b: 30 }, false],
  ['constructor', { l: 60, a: 30, b: 30 }, false],
])('%s %o: %s', (family, color, isMatch) => {
  expect(matchesColorFamily(color, family)).toBe(isMatch)
})

test.each(
  Object.entries({
    red: '#e01020',
    orange: '#ff8c00',
    yellow: '#ffee00',
    green: '#108030',
    teal: '#008080',
    blue: '#1020e0',
    purple: '#800080',
    pink: '#ff69b4',
    brown: '#8b4513',
    gray: '#808080',
  }),
)('%s is what people call %s', (family, hex) => {
  // `isCalled` first moves the CIELAB hue onto the wheel: 84° is midway between the anchors 65 and
  // 103, so it becomes 45°, an orange.
  const [l, a, b] = labOf(hexToRgbUnit(hex, [0, 0, 0]))
  expect(isCalled({ l, a, b }, family)).toBe(true)
})
