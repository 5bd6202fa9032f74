/*
 * Builds new timeline layers from a placement: text, shapes, solids, null objects, lights and the
 * layers of library templates. Most builders take their shared fields, a fresh id among them, from
 * newItemBase and their box from centredBox or titleBox, then add what their kind needs. Lights
 * differ: makeLightItem is handed a finished base and sends its options through applyLightOptions,
 * which also serves lights that exist. For templates, isTemplateItem tests an unknown value and
 * createTemplateLayer picks the builder. The functions return items without adding them to a
 * timeline, so that step, and asking lightLimitReached, is up to the caller.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import type { Vector3 } from '@/base/matrix4'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { translate } from '@/base/translate'
import type {
  EffectEntry,
  ItemTransform,
  LightItem,
  LightOptions,
  Placed,
  ShapeItem,
  ShapeType,
  TextItem,
  TimelineItem,
} from '../records'
import { applyFillPreset, type FillPreset } from '../values/paint'
import { textDefaults } from '../values/text-spans'
import { buildTextPresetFields, designedLines, findTextStylePreset } from '../values/text-style-presets'
import { patchRecord } from './patch-record'

export interface ItemPlacement {
  trackId: string
  from: number
  durationInFrames: number
  /**
   * The canvas only serves to size and place the new layer; newItemBase leaves it out of the item.
   */
  canvasWidth: number
  canvasHeight: number
}

/**
 * The fields that layers share whatever their kind. makeLightItem takes them from its caller, id
 * included, so there the caller answers for a unique id.
 */
export type NewItemBase = Pick<TimelineItem, 'id' | 'trackId' | 'from' | 'durationInFrames' | 'label'>

/** A layer as the template shelf holds it. */
export interface TemplateItem {
  type: 'timeline-template'
  itemType: 'text' | 'shape' | 'adjustment'
  label: string
  textStylePresetId?: string
  /**
   * Used for adjustment layers only, where each entry gets a new id.
   */
  effects?: EffectEntry[]
  /**
   * Wins over shapeType when a layer is made, though isTemplateItem still asks a shape for a known
   * shapeType.
   */
  shapePreset?: keyof typeof FILL_PRESETS
  shapeType?: ShapeType
}

/** Places in scene px: x and y from the canvas centre, z away from the viewer. */
export type LightChange = Partial<LightOptions> & { position?: Vector3; pointOfInterest?: Vector3 }

const DEFAULT_LAYER_SECONDS = 5
const SHAPE_COLOR = '#3b82f6'
const SAMPLE_TEXT = 'Your Text Here'

/** The paints of the library, for new layers and for shapes that are there. */
export const FILL_PRESETS: Readonly<Record<'solid' | 'gradient', FillPreset>> = {
  solid: { color: SHAPE_COLOR },
  gradient: {
    color: SHAPE_COLOR,
    fillType: 'linear',
    gradientStops: [
      { position: 0, color: SHAPE_COLOR },
      { position: 100, color: '#8b5cf6' },
    ],
    gradientAngle: 0,
  },
}

/**
 * The runtime counterpart of ShapeType, read by isTemplateItem. The annotation does not demand
 * completeness: a type added to the union but not here compiles, and its templates are then
 * refused.
 */
const SHAPE_TYPES: readonly ShapeType[] = [
  'rectangle',
  'circle',
  'triangle',
  'ellipse',
  'star',
  'polygon',
  'heart',
  'path',
]

/**
 * Both limits are inclusive: 32 lights pass and 33 do not. Shadow lights count towards both.
 */
const MAX_LIGHTS = 32
const MAX_SHADOW_LIGHTS = 8

export function defaultLayerDurationFrames(fps: number): number {
  return secondsToFrames(DEFAULT_LAYER_SECONDS, fps)
}

/** A centred line, or the designed title of that id, with its sample words unless `text` gives others. */
export function createTextItem({
  text,
  label,
  textStylePresetId,
  ...placement
}: ItemPlacement & { text?: string; label?: string; textStylePresetId?: string }): Placed<TextItem> {
  const canvas = canvasOf(placement)
  // Built in full even when a design follows, because it is both the plain result and the ground
  // on which the design's fields are laid.
  const plain: Placed<TextItem> = {
    ...newItemBase(placement, label ?? 'Text'),
    type: 'text',
    text: text ?? SAMPLE_TEXT,
    fontSize: textDefaults.fontSize,
    fontFamily: textDefaults.fontFamily,
    fontWeight: textDefaults.fontWeight,
    fontStyle: textDefaults.fontStyle,
    underline: textDefaults.underline,
    color: textDefaults.color,
    textAlign: textDefaults.textAlign,
    lineHeight: textDefaults.lineHeight,
    letterSpacing: textDefaults.letterSpacing,
    transform: titleBox(canvas),
  }
  if (!textStylePresetId) return plain
  const design = buildTextPresetFields(textStylePresetId, canvas)
  // Later entries win: the design, then the low place, then the caller's label and words. Those
  // two are compared with undefined, so an empty string still replaces what the design brings. New
  // words need new spans as well, or the design's sample words would stay in textSpans beside
  // them.
  return patchRecord(plain, {
    ...design,
    ...(findTextStylePreset(textStylePresetId)?.place === 'low' && {
      // A tenth of the frame stays free below, as on all sides of a title.
      transform: { ...plain.transform, y: canvas.height * 0.25 },
    }),
    ...(label !== undefined && { label }),
    ...(text !== undefined && { text, textSpans: designedLines(text, design.textSpans) }),
  })
}

/** A quarter of the short side in size. */
export function createShapeItem({
  shapeType,
  ...placement
}: ItemPlacement & { shapeType: ShapeType }): ShapeItem {
  const { width, height } = canvasOf(placement)
  // Measured on the short side, so the shape fits upright and wide canvases alike: 1920 × 1080 and
  // 1080 × 1920 both give 270.
  const side = 0.25 * Math.min(width, height)
  // Fields that belong to one shape type are spread in only for that type; spreading false adds
  // nothing, so a circle carries no cornerRadius or points at all.
  return {
    ...newItemBase(placement, capitalized(shapeType)),
    type: 'shape',
    shapeType,
    fillColor: SHAPE_COLOR,
    strokeWidth: 0,
    ...(shapeType === 'rectangle' && { cornerRadius: 0 }),
    ...(shapeType === 'triangle' && { direction: 'up' }),
    ...(shapeType === 'star' && { points: 5, innerRadius: 0.5 }),
    ...(shapeType === 'polygon' && { points: 6 }),
    transform: { ...centredBox(side, side), aspectRatioLocked: true },
  }
}

/** Fills the canvas, as a solid does. */
function createGradientShapeItem(placement: ItemPlacement): ShapeItem {
  return {
    ...applyFillPreset(createSolidItem(placement), FILL_PRESETS.gradient),
    strokeEnabled: false,
  }
}

export function createSolidItem(placement: ItemPlacement): ShapeItem {
  const { width, height } = canvasOf(placement)
  // The rectangle supplies id, colour and shape fields. The label and the transform must come
  // after the spread, since they replace the name 'Rectangle' and the small square box.
  return {
    ...createShapeItem({ ...placement, shapeType: 'rectangle' }),
    label: 'Solid',
    transform: { ...centredBox(width, height), aspectRatioLocked: true },
  }
}

/** A controller that others can follow. */
export function createNullObjectItem(placement: ItemPlacement): Placed {
  const { width, height } = canvasOf(placement)
  // The floor of 48 holds for a short side of up to 600 px, where 0.08 × 600 is just 48; at 1080
  // the side is 86.4.
  const side = Math.max(48, 0.08 * Math.min(width, height))
  return {
    ...newItemBase(placement, 'Null Object'),
    type: 'controller',
    controllerKind: 'null',
    transform: { ...centredBox(side, side), aspectRatioLocked: true },
  }
}

/** A spot light unless told otherwise, above and before the middle of the canvas, at which it aims. */
export function makeLightItem(base: NewItemBase, options: LightChange, canvas: Size): Placed<LightItem> {
  // The point of interest starts at 0, 0, 0, the centre of the canvas. The options are applied
  // afterwards and can move it.
  const light: Placed<LightItem> = {
    ...base,
    type: 'light',
    light: { lightType: 'spot' },
    transform: {
      ...centredBox(canvas.width, canvas.height),
      pointOfInterestX: 0,
      pointOfInterestY: 0,
      pointOfInterestZ: 0,
    },
  }
  // On 1920 × 1080 this is -480, -540, -960: left of the centre, level with the top edge, and on
  // the viewer's side because z grows away from the viewer. A position in the options replaces it
  // as a whole.
  const position: Vector3 = [-canvas.width / 4, -canvas.height / 2, -canvas.width / 2]
  // applyLightOptions keeps the transform given to it, so the default only satisfies the type, in
  // which a LightItem may lack one while a placed light may not.
  const { transform = light.transform, ...made } = applyLightOptions(light, { position, ...options })
  return { ...made, transform }
}

export function applyLightOptions(
  item: LightItem,
  { position, pointOfInterest, ...options }: LightChange,
): LightItem {
  const light = patchRecord<LightOptions>(item.light, withoutGaps(options))
  // Only environment lights keep these settings. Turning such a light into a spot drops them, and
  // turning it back does not restore them.
  if (light.lightType !== 'environment') delete light.environment
  // An item without a transform stays without one, and a position or point of interest given for
  // it has no effect. Otherwise each of the two is written only when given, so moving the light
  // leaves its aim alone.
  const transform = item.transform && {
    ...item.transform,
    ...(position && { x: position[0], y: position[1], z: position[2] }),
    ...(pointOfInterest && {
      pointOfInterestX: pointOfInterest[0],
      pointOfInterestY: pointOfInterest[1],
      pointOfInterestZ: pointOfInterest[2],
    }),
  }
  return { ...item, light, ...(transform && { transform }) }
}

/** Which limit of a scene these items go over; ask with the new light among them. */
export function lightLimitReached(
  items: readonly TimelineItem[],
): 'too_many_lights' | 'too_many_shadow_lights' | null {
  const lights = items.filter((item) => item.type === 'light')
  // The total is tested first, so a scene over both limits reports 'too_many_lights'.
  if (lights.length > MAX_LIGHTS) return 'too_many_lights'
  const shadowLights = lights.filter((item) => item.light.castsShadows)
  return shadowLights.length > MAX_SHADOW_LIGHTS ? 'too_many_shadow_lights' : null
}

export function isTemplateItem(value: unknown): value is TemplateItem {
  if (typeof value !== 'object' || value === null) return false
  const template = value as Partial<Record<keyof TemplateItem, unknown>>
  const { type, itemType, label, textStylePresetId, effects, shapePreset, shapeType } = template
  // The label becomes the name of the layer, so one made of spaces is refused along with a missing
  // one.
  if (type !== 'timeline-template' || typeof label !== 'string' || !label.trim()) return false
  // The id must belong to a known design; String() lets a value of another type reach the lookup,
  // where it has to match like any other.
  if (textStylePresetId !== undefined && !findTextStylePreset(String(textStylePresetId))) return false
  if (effects !== undefined && !Array.isArray(effects)) return false
  if (shapePreset !== undefined && shapePreset !== 'solid' && shapePreset !== 'gradient') return false
  // A shape needs a type from the list even when it names a preset. For text and adjustment
  // templates shapeType is not looked at.
  if (itemType === 'shape') return SHAPE_TYPES.some((known) => known === shapeType)
  return itemType === 'text' || itemType === 'adjustment'
}

export function createTemplateLayer({
  template,
  placement,
}: {
  template: TemplateItem
  placement: ItemPlacement
}): TimelineItem {
  const { itemType, label, textStylePresetId, effects = [] } = template
  if (itemType === 'text') {
    // With a design, text stays undefined so that createTextItem keeps the sample words; a
    // translated phrase here would overwrite them. Plain text gets that phrase in place of
    // SAMPLE_TEXT.
    const text = textStylePresetId ? undefined : translate('library.newText')
    return createTextItem({ ...placement, label, textStylePresetId, text })
  }
  if (itemType === 'adjustment') {
    const { width, height } = canvasOf(placement)
    // The effects are copied with new ids, so adding the same template twice gives layers whose
    // effects can be told apart. The box covers the whole canvas.
    return {
      ...newItemBase(placement, label),
      type: 'adjustment',
      effects: effects.map((entry) => ({ ...entry, id: newId() })),
      transform: centredBox(width, height),
    }
  }
  // The label goes last because the shape builders set names of their own, such as 'Solid' or
  // 'Star'.
  return { ...createTemplateShape(template, placement), label }
}

function createTemplateShape(
  { shapePreset, shapeType = 'rectangle' }: TemplateItem,
  placement: ItemPlacement,
): ShapeItem {
  // A preset decides before the shape type does, and both presets give a rectangle that fills the
  // canvas. Only without a preset does shapeType count, with a rectangle as its default.
  if (shapePreset === 'solid') return createSolidItem(placement)
  if (shapePreset === 'gradient') return createGradientShapeItem(placement)
  return createShapeItem({ ...placement, shapeType })
}

/**
 * Draws a new id at each call, so call it once per layer.
 */
function newItemBase({ trackId, from, durationInFrames }: ItemPlacement, label: string): NewItemBase {
  return { id: newId(), trackId, from, durationInFrames, label }
}

function canvasOf({ canvasWidth, canvasHeight }: ItemPlacement): Size {
  return { width: canvasWidth, height: canvasHeight }
}

/** Where the words of a new title lie, with room for more. */
export function titleBox(
  { width, height }: Size,
  verticalAlign: TextItem['verticalAlign'] = 'middle',
): ItemTransform {
  // The box is 0.3 of the height, so a shift of 0.35 sets its edge exactly on the frame's: for
  // 1080 px, 378 + 162 = 540, half the height. An undefined alignment counts as 'middle'.
  const y = { top: -0.35, middle: 0, bottom: 0.35 }[verticalAlign] * height
  return { ...centredBox(width * 0.8, height * 0.3), y }
}

/**
 * Transforms count x and y from the canvas centre to the centre of the box, so 0, 0 centres a box
 * of any size.
 */
function centredBox(width: number, height: number): ItemTransform {
  return { x: 0, y: 0, width, height, rotation: 0, opacity: 1 }
}
