/*
 * Describes as plain data which settings each layer style offers and in what order. Small builders
 * make the rows, and STYLE_ROWS gathers them by style. The section takes its entries from the keys
 * of that table, and StyleSettingRow picks a control by the kind of each row. The order written
 * here is therefore the order on screen.
 */
import { keysIn, type NamedValues, type TextIn } from '@/base/translate'
import type { LayerStyles } from '@/document/records'

/**
 * The two excluded keys have rows of their own in the section. Any other key added to LayerStyles
 * becomes a StyleName, and STYLE_ROWS then fails the type check until it lists rows for it.
 */
export type StyleName = Exclude<keyof LayerStyles, 'fillOpacity' | 'knockout'>

/**
 * Labels are kept as text keys and translated when a row is drawn, so this table needs no
 * language.
 */
type Label = TextIn<'editor.layerStyles'>

/** One setting of a style. Numbers and colours name the property that is keyed; the others a field of the style. */
export type StyleRow =
  | { kind: 'number'; property: string; label: Label }
  | { kind: 'color'; property: string; label: Label }
  | { kind: 'blend'; field: string; label: Label }
  | { kind: 'choice'; field: string; label: Label; values: NamedValues }
  | { kind: 'switch'; field: string; label: Label; hint?: Label; isOnUnset?: true }
  | { kind: 'gradient' }

const number = (property: string, label: Label): StyleRow => ({ kind: 'number', property, label })
const color = (property: string, label: Label = 'color'): StyleRow => ({ kind: 'color', property, label })
/**
 * Most styles with a blend row take the defaults. Bevel has two modes, so it names highlightMode
 * and shadowMode itself.
 */
const blend = (field = 'blendMode', label: Label = 'blend'): StyleRow => ({ kind: 'blend', field, label })
/**
 * The field serves as its own label, so it must also be a text key. The order of values matters:
 * the first is shown while the field is unset, as 'outside' is for the stroke position.
 */
const choice = (field: Label, values: NamedValues): StyleRow => ({
  kind: 'choice',
  field,
  label: field,
  values,
})

/**
 * Property names are built from the style name: outerGlow gives outerGlowColor, outerGlowOpacity,
 * outerGlowSize and outerGlowSpread. The inner styles keep the Spread property and change only its
 * label to 'choke'. These names are plain strings, so the type checker will not catch a misspelt
 * one.
 */
const glow = (name: 'outerGlow' | 'innerGlow' | 'dropShadow' | 'innerShadow'): StyleRow[] => [
  color(`${name}Color`),
  number(`${name}Opacity`, 'opacity'),
  number(`${name}Size`, 'size'),
  number(`${name}Spread`, name.startsWith('inner') ? 'choke' : 'spread'),
]

/**
 * Adds two rows to the four of glow, making six; dropShadow then appends its switch as a seventh.
 */
const shadow = (name: 'dropShadow' | 'innerShadow'): StyleRow[] => [
  ...glow(name),
  number(`${name}Distance`, 'distance'),
  number(`${name}Angle`, 'angle'),
]

/** In the order in which the section lists them. */
export const STYLE_ROWS: { readonly [Name in StyleName]: readonly StyleRow[] } = {
  dropShadow: [
    ...shadow('dropShadow'),
    { kind: 'switch', field: 'knocksOut', label: 'knocksOut', hint: 'knocksOutHint', isOnUnset: true },
  ],
  innerShadow: shadow('innerShadow'),
  outerGlow: glow('outerGlow'),
  innerGlow: glow('innerGlow'),
  colorOverlay: [color('colorOverlayColor'), number('colorOverlayOpacity', 'opacity'), blend()],
  gradientOverlay: [
    choice('fillType', keysIn('editor.layerStyles.gradients', ['linear', 'radial', 'conic', 'diamond'])),
    { kind: 'gradient' },
    number('gradientOverlayAngle', 'angle'),
    number('gradientOverlayCenterX', 'centerX'),
    number('gradientOverlayCenterY', 'centerY'),
    number('gradientOverlayRadius', 'size'),
    number('gradientOverlayOpacity', 'opacity'),
    blend(),
  ],
  patternOverlay: [
    choice('pattern', keysIn('editor.layerStyles.patterns', ['dots', 'lines', 'checks', 'grid', 'noise'])),
    color('patternOverlayColor'),
    number('patternOverlayScale', 'scale'),
    number('patternOverlayAngle', 'angle'),
    number('patternOverlayOpacity', 'opacity'),
    blend(),
  ],
  satin: [
    color('satinColor'),
    number('satinOpacity', 'opacity'),
    blend(),
    number('satinAngle', 'angle'),
    number('satinDistance', 'distance'),
    number('satinSize', 'size'),
    { kind: 'switch', field: 'invert', label: 'invert' },
  ],
  stroke: [
    color('layerStrokeColor'),
    number('layerStrokeSize', 'size'),
    choice('position', keysIn('editor.layerStyles.positions', ['outside', 'inside', 'center'])),
    number('layerStrokeOpacity', 'opacity'),
  ],
  bevel: [
    choice('style', keysIn('editor.layerStyles.bevels', ['inner', 'outer', 'emboss', 'pillow'])),
    choice('technique', keysIn('editor.layerStyles.techniques', ['smooth', 'chisel-hard', 'chisel-soft'])),
    choice('direction', keysIn('editor.layerStyles.directions', ['up', 'down'])),
    number('bevelDepth', 'depth'),
    number('bevelSize', 'size'),
    number('bevelSoften', 'soften'),
    number('bevelAngle', 'angle'),
    number('bevelAltitude', 'altitude'),
    color('bevelHighlightColor', 'highlight'),
    number('bevelHighlightOpacity', 'opacity'),
    blend('highlightMode'),
    color('bevelShadowColor', 'shadow'),
    number('bevelShadowOpacity', 'opacity'),
    blend('shadowMode'),
  ],
  backgroundBlur: [number('backgroundBlurSize', 'size')],
}
