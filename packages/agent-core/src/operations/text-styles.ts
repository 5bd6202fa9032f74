import { z } from 'zod'
import { FONT_STYLES, TEXT_CAPS } from '../catalogue/discrete-properties'
import { colorSchema, idSchema, idsSchema, keyedRecord, unitSchema } from '../fields'
import { SPATIAL_TANGENT_MODES } from './keyframes'
import { clearableFields, flag, fontWeight, madeOnUse, optionalColor } from './shared-fields'

const fontTag = z.string().regex(/^[A-Za-z0-9]{4}$/)
const fontSize = z.number().min(1).max(2000).optional()

/** What a range of letters may have of its own. */
const letterFields = {
  fontFamily: z
    .string()
    .trim()
    .min(1, { abort: true })
    .max(120, { abort: true })
    .regex(/^[^"'\\]+$/)
    .optional(),
  fontSize,
  fontWeight,
  fontStyle: z.enum(FONT_STYLES).optional(),
  underline: flag,
  strikethrough: flag,
  caps: z.enum(TEXT_CAPS).optional(),
  color: optionalColor,
  letterSpacing: z.number().min(-100).max(100).optional(),
}

/** OpenType features by tag: 0 is off, 1 on, 2 and more an alternate. */
const fontFeatures = keyedRecord(fontTag, z.int().min(0).max(99)).optional()
const fontAxes = keyedRecord(fontTag, z.number().min(-100_000).max(100_000)).optional()

/** A bar's width is a share of the em; without a colour the caret takes that of the letter before it. */
export const textCaretSettingsSchema = madeOnUse(() =>
  z.strictObject({
    style: z.enum(['bar', 'block', 'underscore']).optional(),
    widthEm: z.number().min(0.01).max(1).optional(),
    color: colorSchema.nullable().optional(),
    blinkSeconds: z.number().min(0.1).max(10).optional(),
    holdSeconds: z.number().min(0).max(600).optional(),
  }),
)

/** The number that stands in place of the words; keying `counterValue` makes it count. */
const counter = madeOnUse(() => {
  const affix = z.string().max(40).optional()
  return z.strictObject({
    value: z.number().min(-1e15).max(1e15).optional(),
    decimals: z.int().min(0).max(6).optional(),
    grouping: flag,
    prefix: affix,
    suffix: affix,
    numberStyle: z.enum(['en', 'de', 'fr', 'ch', 'in', 'ar', 'fa']).optional(),
    tabularDigits: flag,
  })
})

/** The curve that the lines follow, in shares of the text's box. */
const textPath = madeOnUse(() => {
  const boxPoint = z.tuple([unitSchema, unitSchema])
  return z.strictObject({
    shape: z.enum(['arc', 'circle', 'wave', 'custom']),
    bend: z.number().min(-100).max(100).optional(),
    vertices: z
      .array(
        z.strictObject({
          position: boxPoint,
          inHandle: boxPoint.optional(),
          outHandle: boxPoint.optional(),
          tangentMode: z.enum(SPATIAL_TANGENT_MODES).optional(),
        }),
      )
      .min(2)
      .max(256)
      .optional(),
    closed: flag,
    reversed: flag,
    upright: flag,
  })
})

/** Lengths in pixels. Null takes away what a field sets. */
const textStyleSchema = madeOnUse(() => {
  const pixels = z.number().min(0).max(1000).optional()
  const offset = z.number().min(-1000).max(1000)
  return z.strictObject({
    ...letterFields,
    lineHeight: z.number().min(0.1).max(5).optional(),
    paragraphSpacing: pixels,
    textIndent: offset.optional(),
    textAlign: z.enum(['left', 'center', 'right', 'justify']).optional(),
    textFit: z.enum(['grow', 'shrink', 'fixed']).optional(),
    textWrap: z.enum(['wrap', 'balance']).optional(),
    minFontSize: fontSize,
    maxLines: z.int().min(1).max(1000).nullable().optional(),
    textOverflow: z.enum(['ellipsis', 'clip']).optional(),
    textDirection: z.enum(['auto', 'ltr', 'rtl']).optional(),
    writingMode: z.enum(['horizontal-tb', 'vertical-rl', 'vertical-lr']).optional(),
    textOrientation: z.enum(['mixed', 'upright', 'sideways']).optional(),
    textCombineUpright: z.literal([2, 3, 4]).nullable().optional(),
    caret: textCaretSettingsSchema.nullable().optional(),
    counter: counter.nullable().optional(),
    textPath: textPath.nullable().optional(),
    verticalAlign: z.enum(['top', 'middle', 'bottom']).optional(),
    textPadding: pixels,
    backgroundColor: optionalColor,
    backgroundRadius: pixels,
    fontFeatures: fontFeatures.nullable(),
    fontAxes: fontAxes.nullable(),
    stroke: z
      .strictObject({ width: z.number().min(0).max(100), color: colorSchema })
      .nullable()
      .optional(),
    textShadow: z
      .strictObject({
        offsetX: offset,
        offsetY: offset,
        blur: z.number().min(0).max(200),
        color: colorSchema,
      })
      .nullable()
      .optional(),
  })
})

export type TextStyle = z.infer<typeof textStyleSchema>

/** Null gives the letters the layer's value back. */
const textRangeStyleSchema = z.strictObject(clearableFields({ ...letterFields, fontFeatures, fontAxes }))

/** Letters named by their words or by UTF-16 offsets; whoever applies it refuses a mix of both. */
const textRangeSchema = z.strictObject({
  text: z.string().min(1).max(500).optional(),
  occurrence: z.union([z.int().min(1).max(1000), z.literal('all')]).optional(),
  start: z.int().min(0).max(100_000).optional(),
  end: z.int().min(1).max(100_000).optional(),
  style: textRangeStyleSchema,
})

export type RequestedTextRange = z.infer<typeof textRangeSchema>

export const setTextStyle = z.strictObject({
  type: z.literal('set_text_style'),
  itemIds: idsSchema,
  style: textStyleSchema,
  scope: z.enum(['block', 'all_spans']).default('block'),
})

export const styleText = z.strictObject({
  type: z.literal('style_text'),
  itemId: idSchema,
  ranges: z.array(textRangeSchema).min(1).max(40),
})

export const setTextPreset = z.strictObject({
  type: z.literal('set_text_preset'),
  itemIds: idsSchema,
  presetId: idSchema,
  scale: z.number().min(0.5).max(4).default(1),
})
