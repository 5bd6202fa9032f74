/*
 * Turns stored values of unknown shape into caption looks, lines and transcripts. Most types are
 * derived from their readers, so a field changed in a reader changes its type as well. Small
 * readers for word styles, grouping, backgrounds and motion are nested in the larger ones for a
 * recipe, for the look of all captions and for that of one line. Lines pass through a reader
 * written by hand, which checks times, text and words and then fills in ids; the item's own lines
 * and those of its transcript share it. An undefined result means that a value could not be read.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import {
  choiceOf,
  type Found,
  keptListOf,
  numberWithin,
  type Reader,
  type RecordOf,
  readAnyText,
  readFlag,
  readNumber,
  readText,
  recordOf,
  withDefault,
  withNumbers,
} from '../values/field-readers'
import { readFontWeight, readTextShadow, readTextStroke, TEXT_STYLE } from './text'

const readCasing = choiceOf('source', 'upper', 'lower')
const readPunctuation = choiceOf('source', 'hide')
const readEmphasis = choiceOf('primary', 'secondary', 'accent')
const readEmphasisPlace = choiceOf('first', 'last', 'longest')
/**
 * Blank text trims to an empty string, which `||` turns into undefined, as it does the false of a
 * value that is no string. ' Pop ' reads as 'Pop'.
 */
const readWords: Reader<string> = (value) => (typeof value === 'string' && value.trim()) || undefined

export type CaptionCasing = Found<typeof readCasing>
export type CaptionEmphasis = Found<typeof readEmphasis>

/**
 * No field is required, so a style may hold as little as a colour. A `fill` is different: it needs
 * both `from` and `to`, while its type and angle have defaults.
 */
export const readCaptionWordStyle = recordOf({
  color: readText,
  fill: recordOf(
    {
      type: withDefault(choiceOf('linear-gradient'), 'linear-gradient'),
      from: readText,
      to: readText,
      angleDegrees: withDefault(numberWithin(-360, 360), 0),
    },
    ['from', 'to'],
  ),
  fontFamily: readText,
  fontWeight: readFontWeight,
  fontStyle: choiceOf('normal', 'italic'),
  underline: readFlag,
  casing: readCasing,
  backgroundColor: readText,
  /** px. */
  letterSpacing: numberWithin(-10, 50),
  letterSpacingEm: numberWithin(-0.25, 1),
  wordSpacingEm: numberWithin(0, 2),
  fontSizeMultiplier: numberWithin(0.25, 4),
  opacity: numberWithin(0, 1),
  rotation: numberWithin(-45, 45),
  baselineShiftEm: numberWithin(-2, 2),
  translateXEm: numberWithin(-4, 4),
  translateYEm: numberWithin(-4, 4),
  backgroundRadiusEm: numberWithin(0, 2),
  backgroundPaddingEm: numberWithin(0, 2),
})

export interface CaptionWordStyle extends Found<typeof readCaptionWordStyle> {}

/** A role's style is laid over the default one. */
const WORD_STYLES = {
  default: readCaptionWordStyle,
  past: readCaptionWordStyle,
  active: readCaptionWordStyle,
  future: readCaptionWordStyle,
  emphasis: readCaptionWordStyle,
  secondary: readCaptionWordStyle,
  accent: readCaptionWordStyle,
  activeEmphasis: readCaptionWordStyle,
  activeSecondary: readCaptionWordStyle,
  activeAccent: readCaptionWordStyle,
}

/**
 * `default` is the one role that the type demands. The plain reader of these roles requires none,
 * so the recipe's reader supplies it.
 */
export type CaptionWordStyles = RecordOf<typeof WORD_STYLES, 'default'>

const GROUPING = {
  maxWordsPerPage: numberWithin(1, 24),
  maxLinesPerPage: numberWithin(1, 6),
  maxCharactersPerLine: numberWithin(4, 120),
  pauseBreakSeconds: numberWithin(0.02, 10),
}

/**
 * All four limits are present here, as a recipe requires. A presentation reads the same fields but
 * may hold just some of them.
 */
export interface CaptionGrouping extends Required<RecordOf<typeof GROUPING>> {}

/**
 * A radius or padding alone makes no background: without a readable colour the whole is undefined.
 */
const readBackground = recordOf(
  {
    color: readText,
    /** px, as `padding`. */
    radius: numberWithin(0, 1000),
    padding: numberWithin(0, 1000),
  },
  ['color'],
)

/** A look without its lines and words cannot be drawn, and is none. */
const readRecipe = recordOf(
  {
    version: withDefault(choiceOf(1), 1),
    id: readText,
    label: withDefault(readAnyText, ''),
    description: withDefault(readAnyText, ''),
    previewText: withDefault(readAnyText, ''),
    family: withDefault(readAnyText, ''),
    galleryVisible: readFlag,
    grouping: recordOf(GROUPING, [
      ...(['maxWordsPerPage', 'maxLinesPerPage'] as const),
      ...(['maxCharactersPerLine', 'pauseBreakSeconds'] as const),
    ]),
    casing: withDefault(readCasing, 'source'),
    punctuation: withDefault(readPunctuation, 'source'),
    lineHeight: numberWithin(0.1, 10),
    autoEmphasis: recordOf({ primary: readEmphasisPlace, accent: readEmphasisPlace }),
    layout: recordOf({ breakAroundEmphasis: readFlag, textAlign: choiceOf('left') }),
    // The empty default comes first so that the roles read after it can replace it: `{ active: {
    // color: 'red' } }` gains `default: {}`. A value that is no record gives undefined, and since
    // `wordStyles` is required, the whole recipe is then undefined too.
    wordStyles: (value): CaptionWordStyles | undefined =>
      isRecord(value) ? { default: {}, ...recordOf(WORD_STYLES)(value) } : undefined,
    background: readBackground,
    shadow: readTextShadow,
    stroke: readTextStroke,
  },
  ['id', 'grouping', 'lineHeight', 'wordStyles'],
)

export interface CaptionRecipe extends Found<typeof readRecipe> {}

/**
 * Shared by the look of all captions and that of a single line, so a change to these fields
 * reaches both.
 */
const readMotion = recordOf({
  caption: readWords,
  word: readWords,
  emoji: readWords,
  speedMode: choiceOf('dynamic', 'manual'),
  speed: numberWithin(1, 100),
})

export interface CaptionMotionSettings extends Found<typeof readMotion> {}

/** The look of captions, without what could not be drawn. */
export const readCaptionPresentation = recordOf({
  recipeId: withDefault(readAnyText, ''),
  recipeVersion: withDefault(choiceOf(1), 1),
  /** A look of one's own; it counts when its id is `recipeId`. */
  recipeSnapshot: readRecipe,
  grouping: recordOf(GROUPING),
  casing: readCasing,
  punctuation: readPunctuation,
  wordStyles: recordOf(WORD_STYLES),
  fontSizeMultiplier: readNumber,
  position: recordOf({ xPercent: readNumber, yPercent: readNumber }, ['xPercent', 'yPercent']),
  canvasScale: readNumber,
  canvasRotation: readNumber,
  writingMode: choiceOf('horizontal-tb', 'vertical-rl'),
  background: orNone(readBackground),
  stroke: orNone(readTextStroke),
  shadow: orNone(readTextShadow),
  timingOffsetSeconds: readNumber,
  keywordHighlights: readFlag,
  fillGaps: readFlag,
  emoji: recordOf({ visible: readFlag, sizeMultiplier: readNumber }),
  motion: readMotion,
})

export interface CaptionPresentation extends Found<typeof readCaptionPresentation> {}

/** One line's own look, laid over that of its captions. */
export const readCuePresentation = recordOf({
  size: choiceOf('small', 'medium', 'large'),
  positionXPercent: numberWithin(0, 100),
  positionYPercent: numberWithin(0, 100),
  canvasScale: numberWithin(0.1, 10),
  canvasRotation: readNumber,
  recipeId: readWords,
  fontFamily: readWords,
  fontWeight: readFontWeight,
  fontSizeMultiplier: numberWithin(0.25, 4),
  color: readWords,
  backgroundColor: readWords,
  emphasisColor: readWords,
  spotlightColor: readWords,
  emphasisScale: numberWithin(0.5, 3),
  letterSpacing: numberWithin(-10, 50),
  lineHeight: numberWithin(0.5, 3),
  textAlign: choiceOf('left', 'center', 'right'),
  casing: readCasing,
  motion: readMotion,
})

export interface CuePresentation extends Found<typeof readCuePresentation> {}

/**
 * Reading tests the times, the text and the words and supplies missing ids; the other fields are
 * passed on as they were stored.
 */
export interface CaptionCue {
  id: string
  startSeconds: number
  endSeconds: number
  text: string
  words?: CaptionWord[]
  emoji?: string
  hidden?: boolean
  presentation?: CuePresentation
  textEditedAt?: number
  /** The graphic that draws this line instead of the captions. */
  drawnBy?: string
  /** The words that a cut left to the clips right before and behind; they are drawn along. */
  beside?: CaptionWord[]
}

export interface CaptionWord {
  id: string
  text: string
  startSeconds: number
  endSeconds: number
  confidence?: number
  emphasis?: CaptionEmphasis
  breakAfter?: 'auto' | 'none' | 'line' | 'page'
  /**
   * The type lets a single word set these alone; fill, spacing, shifts and opacity have no place
   * here.
   */
  style?: Pick<
    CaptionWordStyle,
    'color' | 'fontFamily' | 'fontWeight' | 'fontStyle' | 'fontSizeMultiplier' | 'underline' | 'casing'
  >
  motion?: string
}

/** What is said in a stretch of time. */
const readSpoken = <T extends CaptionCue | CaptionWord>(value: unknown): T | undefined => {
  // Only the two times and the text are tested, so `T` is the caller's claim about the rest of the
  // shape.
  const spoken = withNumbers<T>('startSeconds', 'endSeconds')(value)
  // An empty text still counts as text. `spoken?.` also covers a value whose times failed, which
  // ends as undefined.
  return typeof spoken?.text === 'string' ? spoken : undefined
}

const readCues = keptListOf((value) => {
  const spoken = readSpoken<CaptionCue>(value)
  if (!spoken) return undefined
  // The id comes from the times, so a line from second 0 to 2 is named `0-2`, and reading the same
  // stored line again gives the same id.
  const cue = withId(spoken, `${spoken.startSeconds}-${spoken.endSeconds}`)
  // A line need not have words; null is not let through here and fails the next test.
  if (cue.words === undefined) return cue
  // One unreadable word makes the whole line unreadable, even if its own text and times are good.
  if (!Array.isArray(cue.words) || !cue.words.every((word) => readSpoken(word))) return undefined
  // Needs the line's final id, so it follows the naming of the line. The second word of line `0-2`
  // becomes `0-2:1`, as places count from 0.
  const words = cue.words.map((word, at) => withId(word, `${cue.id}:${at}`))
  // `withId` returns the very same word when it has an id, so comparing references shows whether
  // any was named. If none was, the line keeps its identity, and callers that compare by reference
  // see no change.
  return words.every((word, at) => word === cue.words![at]) ? cue : { ...cue, words }
})

/** Captions that were written by hand may lack theirs. */
function withId<T extends { id: string }>(spoken: T, id: string): T {
  // Any string counts as an id, while a number is replaced. The id goes into a copy, so the stored
  // record is never written to.
  return typeof spoken.id === 'string' ? spoken : { ...spoken, id }
}

/**
 * A transcript needs readable `cues`; a missing `updatedAt` reads as 0 instead of making it
 * unreadable.
 */
const readTranscript = recordOf(
  {
    /** Seconds of the medium. */
    cues: readCues,
    updatedAt: withDefault(readNumber, 0),
    sourceTranscriptUpdatedAt: readNumber,
    timingVersion: readNumber,
    language: readText,
  },
  ['cues'],
)

export interface CaptionTranscriptRecord extends Found<typeof readTranscript> {}

/** `transcript` follows its clip, `subtitle-import` belongs to none. */
export const readCaptionSource = recordOf({
  type: withDefault(readAnyText, 'subtitle-import'),
  mediaId: readText,
  clipId: readText,
})

export interface CaptionSource extends Found<typeof readCaptionSource> {}

/** The fields that only captions have. */
export const CAPTION_FIELDS = {
  ...TEXT_STYLE,
  sourceLabel: readText,
  /** Seconds from the item's first frame, derived from the transcript where there is one. */
  cues: readCues,
  transcript: readTranscript,
  captionPresentation: readCaptionPresentation,
  /** Plain subtitles carry their markup here. */
  text: readAnyText,
}

/**
 * Keeps null as a value of its own, apart from undefined: `background: null` stays, while `stroke:
 * 4` reads as undefined. It must remain a hoisted function declaration, because readers further up
 * call it while the module loads.
 */
function orNone<T>(read: Reader<T>): Reader<T | null> {
  return (value) => (value === null ? null : read(value))
}
