/*
 * Reads the stored look of captions field by field, with small readers put together into larger
 * ones. Word styles are the smallest unit; they make up the set of styles for the states of a
 * word, and that set is part of a recipe next to grouping, background, shadow and stroke. The
 * presentation reader at the end applies these to a stored record and patches the results into it.
 * As the readers are constants built from one another, a reader has to stand above those that use
 * it.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { patchRecord } from '../core/patch-record'
import type {
  CaptionBackground,
  CaptionGrouping,
  CaptionPresentation,
  CaptionRecipe,
  CaptionWordStyle,
  CaptionWordStyles,
} from '../records'
import { choiceOf, numberWithin, type Reader, readFlag, readText, recordOf } from './field-readers'
import { readTextShadow, readTextStroke } from './text-fields'

const readCasing = choiceOf('source', 'upper', 'lower')
const readEmphasisPlace = choiceOf('first', 'last', 'longest')
/**
 * Takes an empty string too, since a label may be blank.
 */
const readLabel: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)

/**
 * One state of a word. The fields ending in Em are relative to the font size, unlike
 * letterSpacing, and so have much smaller ranges. A gradient needs both of its colours, while its
 * type and angle may be missing.
 */
export const readCaptionWordStyle = recordOf<CaptionWordStyle>({
  color: readText,
  fill: recordOf<NonNullable<CaptionWordStyle['fill']>>(
    {
      type: choiceOf('linear-gradient'),
      from: readText,
      to: readText,
      angleDegrees: numberWithin(-360, 360),
    },
    ['from', 'to'],
  ),
  fontFamily: readText,
  fontWeight: choiceOf('normal', 'medium', 'semibold', 'bold'),
  fontStyle: choiceOf('normal', 'italic'),
  underline: readFlag,
  casing: readCasing,
  backgroundColor: readText,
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

/**
 * The ten states share one reader, so a new style field has to be added in a single place.
 */
const readWordStyles = recordOf<CaptionWordStyles>({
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
})

/**
 * Without a colour there is nothing to paint, so a radius or padding alone makes no background.
 */
const readBackground = recordOf<CaptionBackground>(
  { color: readText, radius: numberWithin(0, 1000), padding: numberWithin(0, 1000) },
  ['color'],
)

/** A look without its lines and words cannot be drawn, and is none. */
const readRecipe = recordOf<CaptionRecipe>(
  {
    version: choiceOf(1),
    id: readText,
    label: readLabel,
    description: readLabel,
    previewText: readLabel,
    family: readLabel,
    galleryVisible: readFlag,
    grouping: recordOf<CaptionGrouping>(
      {
        maxWordsPerPage: numberWithin(1, 24),
        maxLinesPerPage: numberWithin(1, 6),
        maxCharactersPerLine: numberWithin(4, 120),
        pauseBreakSeconds: numberWithin(0.02, 10),
      },
      ['maxWordsPerPage', 'maxLinesPerPage', 'maxCharactersPerLine', 'pauseBreakSeconds'],
    ),
    casing: readCasing,
    punctuation: choiceOf('source', 'hide'),
    lineHeight: numberWithin(0.1, 10),
    autoEmphasis: recordOf({ primary: readEmphasisPlace, accent: readEmphasisPlace }),
    layout: recordOf({ breakAroundEmphasis: readFlag, textAlign: choiceOf('left') }),
    // wordStyles is required below. A record in which no style can be read is replaced by an empty
    // default style, so that the recipe survives; a value that is no record still costs the whole
    // recipe.
    wordStyles: (value) => (isRecord(value) ? (readWordStyles(value) ?? { default: {} }) : undefined),
    background: readBackground,
    shadow: readTextShadow,
    stroke: readTextStroke,
  },
  ['id', 'grouping', 'lineHeight', 'wordStyles'],
)

/** The stored look of captions, without what could not be drawn. */
export const readCaptionPresentation: Reader<CaptionPresentation> = (value) => {
  if (!isRecord(value)) return undefined
  // The cast checks nothing; the five fields taken out next are still unknown data until their
  // readers have seen them.
  const presentation = value as unknown as CaptionPresentation
  const { recipeSnapshot, wordStyles, background, stroke, shadow } = presentation
  // A stored null is a value of its own and stays null, apart from undefined. Otherwise the reader
  // only decides whether the stored value is kept, and its own result is not used.
  const orNone = <T>(read: Reader<T>, stored: T | null | undefined) =>
    stored === null || read(stored) ? stored : undefined
  return patchRecord(presentation, {
    recipeSnapshot: readRecipe(recipeSnapshot),
    wordStyles: readWordStyles(wordStyles),
    background: orNone(readBackground, background),
    stroke: orNone(readTextStroke, stroke),
    shadow: orNone(readTextShadow, shadow),
  })
}
