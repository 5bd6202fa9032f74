import { deltaE2000, type Lab } from '@/base/color'
import { firstOf } from '@/base/known-entries'
import { compareNames, findFolded, foldText } from '@/base/names'
import type { MediaCaption } from '../records'

/** A colour of a picture and its share of it, 0 to 1. */
export type PaletteColor = NonNullable<MediaCaption['palette']>[number]

/** A description that can be found. */
export interface SceneSearchEntry {
  id: string
  mediaId: string
  mediaFileName: string
  /** Of the source. */
  timeSec: number
  text: string
  palette?: readonly PaletteColor[]
}

export type SemanticMatch = SceneSearchEntry & {
  /** Higher is better. */
  score: number
  /** Where the words of the query stand in the lower-cased text. */
  matchSpans: [start: number, end: number][]
  /** What led to the match. */
  signals: {
    ranker: 'keyword' | 'semantic'
    keywordMatched?: boolean
    textScore?: number
    imageScore?: number
    /** The colour family of the query that the picture has. */
    colorMatch?: string
    /** From the palette that was looked for. */
    paletteDistance?: number
  }
}

export interface SemanticRankOptions {
  /** The query itself, read for colours. */
  query?: string
  threshold?: number
  imageThreshold?: number
  /** The query in the space of the pictures. */
  queryImageEmbedding?: Float32Array | null
  imageEmbeddings?: ReadonlyMap<string, Float32Array>
  palettes?: ReadonlyMap<string, readonly PaletteColor[]>
  /** With one, nothing but colour counts. */
  referencePalette?: readonly PaletteColor[] | null
}

const KEYWORD_THRESHOLD = 0.5
/** For a text that holds the whole query. */
const PHRASE_BONUS = 0.25
const TEXT_THRESHOLD = 0.3
const STRONG_TEXT = 0.5
/** Texts and pictures never come as close as two texts. */
const IMAGE_THRESHOLD = 0.24
const STRONG_IMAGE = 0.28

/** They say nothing of what a picture shows. */
const LITTLE_WORDS = new Set(
  'a an and are at by for from in is it of on or show shot shots that the this to where with'.split(' '),
)
const PART_OF_A_WORD = 0.8
const IN_THE_FILE_NAME = 0.5

const GREY_CHROMA = 10
/** CIELAB hues and where they stand on the colour wheel, from red over yellow, green and blue back to red. */
const WHEEL_HUES: readonly (readonly [lab: number, wheel: number])[] = [
  ...([
    [40, 0],
    [65, 30],
    [103, 60],
    [136, 120],
  ] as const),
  ...([
    [196, 180],
    [306, 240],
    [328, 295],
    [400, 360],
  ] as const),
]
const COLOR_SYNONYMS: Readonly<Record<string, string>> = {
  grey: 'gray',
  crimson: 'red',
  golden: 'yellow',
  turquoise: 'teal',
  cyan: 'teal',
  navy: 'blue',
  violet: 'purple',
  magenta: 'pink',
}
const COLOR_FILLERS = new Set(['color', 'colors', 'colour', 'colours', 'tone', 'tones', 'frame', 'frames'])
const SMALLEST_SHARE = 0.08
/** A colour finds a frame, but what the frame shows counts for more. */
const COLOR_BOOST = { least: 0.3, most: 0.7 }
/** CIEDE2000: beyond it two palettes have nothing in common. */
const FURTHEST_PALETTE = 20

/** The colour words of a search, on the colour wheel. Hues from 80° to 95° belong to none. */
const COLOR_FAMILIES: ReadonlyMap<string, (color: Omit<PaletteColor, 'weight'>) => boolean> = new Map([
  ['black', (color) => color.l < 25 && chromaOf(color) < 20],
  ['white', (color) => color.l > 80 && chromaOf(color) < 15],
  ['gray', (color) => chromaOf(color) < 12 && color.l >= 25 && color.l <= 80],
  ['red', (color) => hasHue(color, 0, 20) || hasHue(color, 345, 360)],
  ['orange', (color) => hasHue(color, 20, 50)],
  ['yellow', (color) => hasHue(color, 50, 80)],
  ['green', (color) => hasHue(color, 95, 165)],
  ['teal', (color) => hasHue(color, 165, 200)],
  ['blue', (color) => hasHue(color, 200, 255)],
  ['purple', (color) => hasHue(color, 255, 300)],
  ['pink', (color) => hasHue(color, 300, 345)],
  ['brown', (color) => hasHue(color, 20, 60) && color.l < 50],
])

export function matchesColorFamily(color: Omit<PaletteColor, 'weight'>, family: string): boolean {
  return COLOR_FAMILIES.get(family)?.(color) ?? false
}

/** Whether people call a CIELAB colour so: its hue is not where the colour wheel has it. */
export function isCalled(color: Omit<PaletteColor, 'weight'>, family: string): boolean {
  const [first] = firstOf(WHEEL_HUES)
  const hue = hueOf(color) < first ? hueOf(color) + 360 : hueOf(color)
  const next = WHEEL_HUES.findIndex(([lab]) => hue < lab)
  const [[fromLab, fromWheel], [toLab, toWheel]] = [WHEEL_HUES[next - 1]!, WHEEL_HUES[next]!]
  const wheel = fromWheel + ((hue - fromLab) / (toLab - fromLab)) * (toWheel - fromWheel)
  const [chroma, angle] = [chromaOf(color), (wheel * Math.PI) / 180]
  return matchesColorFamily({ l: color.l, a: chroma * Math.cos(angle), b: chroma * Math.sin(angle) }, family)
}

/** Without words in the query all entries stay, in their order. */
export function rankKeywordMatches(
  query: string,
  entries: readonly SceneSearchEntry[],
  { threshold = KEYWORD_THRESHOLD }: { threshold?: number } = {},
): SemanticMatch[] {
  const normalized = normalizeQuery(query)
  if (normalized === '') {
    return entries.map((entry) => ({ ...entry, score: 0, matchSpans: [], signals: { ranker: 'keyword' } }))
  }
  const terms = normalized.split(' ')
  const phrase = wordsOf(query).join(' ')
  return entries
    .flatMap((entry): SemanticMatch[] => {
      const score = keywordScore(phrase, terms, entry)
      if (score < threshold) return []
      const matchSpans = findMatchSpans(entry.text, terms)
      return [{ ...entry, score, matchSpans, signals: { ranker: 'keyword', keywordMatched: true } }]
    })
    .sort(compareMatches)
}

/** Ranks by meaning, by what the pictures show and by their colours. Texts have unit vectors. */
export function rankSemanticMatches(
  queryVector: Float32Array,
  entries: readonly SceneSearchEntry[],
  textVectors: ReadonlyMap<string, Float32Array>,
  options: SemanticRankOptions = {},
): SemanticMatch[] {
  const { threshold = TEXT_THRESHOLD, imageThreshold = IMAGE_THRESHOLD } = options
  const { queryImageEmbedding, imageEmbeddings, palettes, referencePalette } = options
  const { colors, paletteOnly } = readQueryColors(options.query ?? '')

  const rank = (entry: SceneSearchEntry): Pick<SemanticMatch, 'score' | 'signals'> | null => {
    const palette = palettes?.get(entry.id)
    if (referencePalette) {
      const found = comparePalettes(referencePalette, palette ?? entry.palette ?? [])
      return (
        found && {
          score: found.boost,
          signals: { ranker: 'semantic', paletteDistance: found.distance },
        }
      )
    }
    const textVector = paletteOnly ? undefined : textVectors.get(entry.id)
    const imageVector = paletteOnly ? undefined : imageEmbeddings?.get(entry.id)
    const textScore = textVector && similarity(queryVector, textVector)
    const imageScore =
      queryImageEmbedding && imageVector ? similarity(queryImageEmbedding, imageVector) : undefined
    const color = palette ? matchColors(colors, palette) : null
    const textPasses = textScore !== undefined && textScore >= threshold
    const imagePasses = imageScore !== undefined && imageScore >= imageThreshold
    const isStrong = (textScore ?? 0) >= STRONG_TEXT || (imageScore ?? 0) >= STRONG_IMAGE
    // A picture that is found without its description must be sure.
    const isAccepted = isStrong || (textPasses && (imagePasses || imageScore === undefined))
    if (!isAccepted && !color) return null
    const base = isAccepted ? Math.max(textPasses ? textScore : 0, imagePasses ? imageScore : 0) : 0
    return {
      score: Math.max(base, color?.boost ?? 0),
      signals: {
        ranker: 'semantic',
        ...(textScore !== undefined && { textScore }),
        ...(imageScore !== undefined && { imageScore }),
        ...(color && { colorMatch: color.family }),
      },
    }
  }

  return entries
    .flatMap((entry): SemanticMatch[] => {
      const found = rank(entry)
      return found ? [{ ...entry, ...found, matchSpans: [] }] : []
    })
    .sort(compareMatches)
}

/** What words and meaning found, each entry once and as high as either ranked it. */
export function mergeMatches(
  byWords: readonly SemanticMatch[],
  byMeaning: readonly SemanticMatch[],
): SemanticMatch[] {
  const best = new Map(byWords.map((match) => [match.id, match]))
  for (const match of byMeaning) {
    const known = best.get(match.id)
    if (!known) best.set(match.id, match)
    else if (match.score > known.score) best.set(match.id, { ...match, matchSpans: known.matchSpans })
  }
  return [...best.values()].sort(compareMatches)
}

/** Sorted; spans that touch are one. */
export function findMatchSpans(text: string, terms: readonly string[]): [start: number, end: number][] {
  const merged: [number, number][] = []
  for (const [start, end] of findFolded(text, terms).sort((one, other) => one[0] - other[0])) {
    const last = merged.at(-1)
    if (last && start <= last[1]) last[1] = Math.max(last[1], end)
    else merged.push([start, end])
  }
  return merged
}

function compareMatches(one: SemanticMatch, other: SemanticMatch): number {
  return (
    other.score - one.score ||
    compareNames(one.mediaFileName, other.mediaFileName) ||
    one.timeSec - other.timeSec
  )
}

function normalizeQuery(query: string): string {
  const words = wordsOf(query)
  const telling = words.filter((word) => !LITTLE_WORDS.has(word))
  return (telling.length > 0 ? telling : words).join(' ')
}

function wordsOf(text: string): string[] {
  return foldText(text).match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
}

/** The share of the words that are there. */
function keywordScore(
  phrase: string,
  terms: readonly string[],
  { text, mediaFileName }: SceneSearchEntry,
): number {
  const read = wordsOf(text)
  const lower = read.join(' ')
  const words = new Set(read)
  const fileName = foldText(mediaFileName)
  const found = terms.reduce((sum, term) => {
    if (words.has(term)) return sum + 1
    if (lower.includes(term)) return sum + PART_OF_A_WORD
    return fileName.includes(term) ? sum + IN_THE_FILE_NAME : sum
  }, 0)
  const hasPhrase = ` ${lower} `.includes(` ${phrase} `)
  return Math.min(1, found / terms.length + (hasPhrase ? PHRASE_BONUS : 0))
}

function similarity(one: Float32Array, other: Float32Array): number {
  let [dot, oneSquared, otherSquared] = [0, 0, 0]
  for (let at = 0; at < one.length; at++) {
    const [a, b] = [one[at]!, other[at] ?? 0]
    dot += a * b
    oneSquared += a * a
    otherSquared += b * b
  }
  const length = Math.sqrt(oneSquared * otherSquared)
  return length > 0 ? dot / length : 0
}

function readQueryColors(query: string): { colors: string[]; paletteOnly: boolean } {
  const words = wordsOf(query).filter((word) => !LITTLE_WORDS.has(word) && !COLOR_FILLERS.has(word))
  const colors = words
    .map((word) => (Object.hasOwn(COLOR_SYNONYMS, word) ? COLOR_SYNONYMS[word]! : word))
    .filter((word) => COLOR_FAMILIES.has(word))
  return { colors, paletteOnly: colors.length > 0 && colors.length === words.length }
}

/** The colour of the query that fills most of the picture. */
function matchColors(
  colors: readonly string[],
  palette: readonly PaletteColor[],
): { family: string; boost: number } | null {
  const [best] = colors
    .map((family) => ({
      family,
      share: palette.reduce((sum, color) => sum + (isCalled(color, family) ? color.weight : 0), 0),
    }))
    .sort((one, other) => other.share - one.share)
  if (!best || best.share < SMALLEST_SHARE) return null
  const { least, most } = COLOR_BOOST
  return { family: best.family, boost: least + (most - least) * Math.min(1, best.share) }
}

/** How far each colour of the reference is from the nearest one of the picture. */
function comparePalettes(
  reference: readonly PaletteColor[],
  palette: readonly PaletteColor[],
): { boost: number; distance: number } | null {
  const total = reference.reduce((sum, { weight }) => sum + weight, 0)
  if (total === 0 || palette.length === 0) return null
  const distance = reference.reduce((sum, color) => {
    const nearest = Math.min(...palette.map((other) => deltaE2000(labTriple(color), labTriple(other))))
    return sum + (nearest * color.weight) / total
  }, 0)
  return distance > FURTHEST_PALETTE ? null : { boost: 1 - distance / FURTHEST_PALETTE, distance }
}

export function labTriple({ l, a, b }: Omit<PaletteColor, 'weight'>): Lab {
  return [l, a, b]
}

function chromaOf({ a, b }: Omit<PaletteColor, 'weight'>): number {
  return Math.hypot(a, b)
}

/** In degrees, `to` excluded; a colour that is nearly grey has none. */
function hasHue(color: Omit<PaletteColor, 'weight'>, from: number, to: number): boolean {
  return chromaOf(color) >= GREY_CHROMA && hueOf(color) >= from && hueOf(color) < to
}

function hueOf({ a, b }: Omit<PaletteColor, 'weight'>): number {
  return ((Math.atan2(b, a) * 180) / Math.PI + 360) % 360
}
