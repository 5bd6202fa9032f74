import { translateOr } from '@/base/translate'
import type { TextItem, TextSpan } from '../records'
import { textDefaults } from './text-spans'
import {
  type DesignLine,
  type RadiusToken,
  type ShadowToken,
  type SizeToken,
  type SpacingToken,
  type TextStylePreset,
  type TrackingToken,
  textStylePresets,
} from './text-style-preset-list'

interface PresetCanvas {
  width: number
  height: number
}

/** A share of the canvas's short side, and the px below which it is never drawn. */
type ScaledToken = readonly [share: number, smallest: number]

const SIZES: Record<SizeToken, ScaledToken> = {
  badge: [0.048, 32],
  title: [0.085, 56],
  display: [0.11, 72],
}

const SPACING: Record<SpacingToken, ScaledToken> = {
  sm: [0.0148, 16],
  badge: [0.0167, 18],
  md: [0.0185, 20],
  lg: [0.0222, 24],
  xl: [0.0259, 28],
  quote: [0.0278, 30],
}

const RADII: Record<Exclude<RadiusToken, 'pill'>, ScaledToken> = {
  none: [0, 0],
  sm: [0.0167, 18],
  md: [0.0185, 20],
  lg: [0.0259, 28],
}

/** Rounds the ends of any box. */
const PILL_RADIUS = 999

const TRACKING: Record<TrackingToken, number> = { tight: -1, normal: 0, wide: 1, badge: 2, cinematic: 4 }

const SHADOWS: Record<ShadowToken, { offsetX: number; offsetY: number; blur: number }> = {
  sm: { offsetX: 0, offsetY: 4, blur: 14 },
  md: { offsetX: 0, offsetY: 6, blur: 18 },
  lg: { offsetX: 0, offsetY: 8, blur: 24 },
  xl: { offsetX: 0, offsetY: 10, blur: 24 },
  glow: { offsetX: 0, offsetY: 0, blur: 22 },
}

export { type TextStylePreset, textStylePresets }

export function findTextStylePreset(id: string): TextStylePreset | undefined {
  return textStylePresets.find((preset) => preset.id === id)
}

/** All that the design gives a new layer, sample words included; nothing for an unknown id. */
export function buildTextPresetFields(presetId: string, canvas: PresetCanvas, scale = 1): Partial<TextItem> {
  const preset = findTextStylePreset(presetId)
  if (!preset) return {}
  const style = presetStyleFields(preset, canvas, scale)
  const words = sampleWords(preset)
  const looks = presetSpans(preset, style.fontSize ?? textDefaults.fontSize)
  return {
    ...style,
    label: preset.label,
    text: words.join('\n'),
    textSpans: looks?.map((look, at) => ({ ...look, text: words[at] ?? look.text })),
  }
}

/** Line by line, in the language of the interface. */
function sampleWords({ id, eyebrow, title, subtitle }: TextStylePreset): string[] {
  const lines = [...(eyebrow ? [eyebrow.text] : []), title, ...(subtitle ? [subtitle.text] : [])]
  return translateOr(`textStyles.samples.${id}`, lines.join('\n')).split('\n')
}

/** All that the design gives a layer, around its own words; fields that the design leaves out are cleared. */
export function applyTextStylePreset(
  item: TextItem,
  presetId: string,
  canvas: PresetCanvas,
  scale = 1,
): Partial<TextItem> {
  const preset = findTextStylePreset(presetId)
  if (!preset) return {}
  const style = presetStyleFields(preset, canvas, scale)
  const looks = presetSpans(preset, style.fontSize ?? textDefaults.fontSize)
  const lines = designedTextLines(item)
  if (!lines) {
    const text = item.textSpans?.map((span) => span.text).join('') || item.text
    return { ...style, text, textSpans: designedLines(text, looks), spanLayout: undefined }
  }
  const textSpans = lines.map((text, at) => ({ ...(looks?.[at] ?? looks?.at(-1)), text }))
  return { ...style, text: lines.join('\n'), textSpans, spanLayout: undefined }
}

/** The words in the looks of a design's lines; those of one line take the look of the title alone. */
export function designedLines(text: string, looks: readonly TextSpan[] | undefined): TextItem['textSpans'] {
  const lines = text.split('\n')
  if (!looks || (lines.length === 1 && looks.length > 1)) return undefined
  return lines.map((line, at) => ({ ...(looks[at] ?? looks.at(-1)), text: line }))
}

/** How the layer's design means its lines to look; none for a design of one plain line. */
export function designedLineLooks({ textStylePresetId = '', fontSize }: TextItem): TextSpan[] {
  const preset = findTextStylePreset(textStylePresetId)
  return (preset && presetSpans(preset, fontSize ?? textDefaults.fontSize)) ?? []
}

/** The lines into which its design breaks the words; null for a running text. */
export function designedTextLines(item: TextItem): string[] | null {
  if (item.spanLayout === 'inline' || !item.textSpans?.length) return null
  return item.textSpans.map((span) => span.text)
}

function presetStyleFields(preset: TextStylePreset, canvas: PresetCanvas, scale: number): Partial<TextItem> {
  const px = ([share, smallest]: ScaledToken) =>
    Math.max(smallest, share * Math.min(canvas.width, canvas.height))
  const radius = preset.backgroundRadius ?? 'none'
  const shadow = preset.textShadow
  return {
    fontFamily: preset.fontFamily,
    fontWeight: preset.fontWeight,
    fontStyle: 'normal',
    underline: false,
    fontSize: Math.round(px(SIZES[preset.size]) * (preset.sizeMultiplier ?? 1) * scale),
    color: preset.color,
    backgroundColor: preset.backgroundColor,
    backgroundRadius: radius === 'pill' ? PILL_RADIUS : Math.round(px(RADII[radius]) * scale),
    textAlign: preset.textAlign ?? 'center',
    verticalAlign: 'middle',
    lineHeight: preset.lineHeight ?? 0.98,
    letterSpacing: TRACKING[preset.letterSpacing ?? 'normal'] * scale,
    textPadding: Math.round(px(SPACING[preset.textPadding ?? 'sm']) * scale),
    textShadow: shadow && scaledShadow(SHADOWS[shadow.token], shadow.color, scale),
    stroke: preset.stroke && { ...preset.stroke, width: preset.stroke.width * scale },
    textWrap: preset.size === 'badge' ? undefined : 'balance',
    textStylePresetId: preset.id,
    textStyleScale: scale,
  }
}

function scaledShadow(
  { offsetX, offsetY, blur }: { offsetX: number; offsetY: number; blur: number },
  color: string,
  scale: number,
) {
  return { offsetX: offsetX * scale, offsetY: offsetY * scale, blur: blur * scale, color }
}

/** Line by line; undefined for a design of one plain line. */
function presetSpans(preset: TextStylePreset, titleSize: number): TextSpan[] | undefined {
  const { eyebrow, subtitle, title, titleStyle } = preset
  if (!eyebrow && !subtitle && !titleStyle) return undefined
  const lineSpan = ({ text, smallest, share, ...style }: DesignLine): TextSpan => ({
    text,
    fontSize: Math.max(smallest, Math.round(share * titleSize)),
    ...style,
  })
  return [
    ...(eyebrow ? [lineSpan(eyebrow)] : []),
    { text: title, ...titleStyle },
    ...(subtitle ? [lineSpan(subtitle)] : []),
  ]
}
