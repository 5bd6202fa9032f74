/*
 * Repairs the stored fields of models, lights, group styles and occlusions, and translates lens
 * blur between its stored fields and the forms used elsewhere. Most of the reading is left to
 * readers from the records; the code here adds the rules that need more context, such as the
 * item's own id or the camera's zoom. For lens blur there are two directions:
 * `depthOfFieldSettings` turns a change into fields to store, and `normalizeDepthOfField` fills
 * stored fields up with defaults.
 */
import { numericProperty } from '@quobrix/agent-core/catalogue/properties'
import { patchItem } from '../core/item-patch'
import type {
  DepthOfFieldFields,
  GroupStyle,
  IrisShape,
  LightOptions,
  Occlusion,
  TimelineItem,
} from '../records'
import { readGroupStyle } from '../records/groups'
import { readOcclusion } from '../records/placement'
import {
  LENS_NUMBERS,
  normalizeModelOptions,
  readLens,
  readLight,
  readModelSource,
} from '../records/scene-3d'
import { numberOfProperty } from '../values/property-readers'

/** Items of other types pass; null for a model without a source. */
export function normalizeModelItem<Item extends TimelineItem>(item: Item): Item | null {
  if (item.type !== 'model') return item
  const source = readModelSource(item.source)
  if (!source) return null
  const { transform } = item
  const depth = transform?.depth === undefined ? undefined : numberOfProperty('depth')(transform.depth)
  // The transform is part of the patch just when reading altered its depth, so a sound depth does
  // not cause a new transform object.
  return patchItem(item, {
    source,
    model: normalizeModelOptions(item.model),
    ...(transform && transform.depth !== depth && { transform: withDepth(transform, depth) }),
  })
}

export interface DepthOfField extends Required<Omit<DepthOfFieldFields, 'depthOfField'>> {
  enabled: boolean
}

/** A camera's lens blur with its defaults. */
export function normalizeDepthOfField(stored: DepthOfFieldFields, zoom: number): DepthOfField {
  const { depthOfField = false, lockFocusToZoom = false, irisShape = 'fast-rectangle' } = stored
  // The `!` relies on the catalogue having a default for each field in `LENS_NUMBERS`; a field
  // added there without one would put undefined into the result.
  const numbers = LENS_NUMBERS.map((field) => [field, stored[field] ?? numericProperty(field).defaultValue!])
  return {
    enabled: depthOfField,
    focusDistance: lockFocusToZoom ? zoom : (stored.focusDistance ?? zoom),
    lockFocusToZoom,
    irisShape,
    ...(Object.fromEntries(numbers) as Record<(typeof LENS_NUMBERS)[number], number>),
  }
}

export interface DepthOfFieldChange
  extends Pick<
    DepthOfFieldFields,
    'depthOfField' | 'focusDistance' | 'lockFocusToZoom' | 'aperture' | 'blurLevel'
  > {
  /** Zoom over aperture. */
  fStop?: number
  iris?: {
    shape?: IrisShape
    rotation?: number
    roundness?: number
    aspectRatio?: number
    diffractionFringe?: number
  }
  highlights?: { gain?: number; threshold?: number; saturation?: number }
}

/** The stored fields that a change of the lens blur sets. */
export function depthOfFieldSettings(change: DepthOfFieldChange, zoom: number): DepthOfFieldFields {
  const { iris, highlights, fStop, focusDistance } = change
  // An explicit aperture wins over the f-stop. An f-stop of 0 gives an aperture of 0, because `&&`
  // stops before the division. A focus distance unlocks the focus unless the change sets the lock
  // itself, since a locked focus would hide the new distance.
  const fields: { [Field in keyof DepthOfFieldFields]: DepthOfFieldFields[Field] | undefined } = {
    depthOfField: change.depthOfField,
    focusDistance,
    lockFocusToZoom: change.lockFocusToZoom ?? (focusDistance === undefined ? undefined : false),
    aperture: change.aperture ?? (fStop && zoom / fStop),
    blurLevel: change.blurLevel,
    irisShape: iris?.shape,
    irisRotation: iris?.rotation,
    irisRoundness: iris?.roundness,
    irisAspectRatio: iris?.aspectRatio,
    irisDiffractionFringe: iris?.diffractionFringe,
    highlightGain: highlights?.gain,
    highlightThreshold: highlights?.threshold,
    highlightSaturation: highlights?.saturation,
  }
  return readLens(fields) ?? {}
}

/** The surroundings count for the light that they make. */
export function normalizeLight(value: unknown): LightOptions | undefined {
  const light = readLight(value)
  // An environment stored on another type of light is removed, and the rest of the light stays as
  // it was read.
  if (!light?.environment || light.lightType === 'environment') return light
  const { environment: _, ...rest } = light
  return rest
}

export function normalizeGroupStyle(value: unknown): GroupStyle {
  return readGroupStyle(value) ?? {}
}

/** An item is never covered by its own subject. */
export function normalizeOcclusion(value: unknown, itemId: string): Occlusion | undefined {
  const occlusion = readOcclusion(value)
  // An unreadable occlusion also leaves here, as undefined. When the source is the item itself,
  // just the source goes: mode and other settings are kept.
  if (occlusion?.sourceId !== itemId) return occlusion
  const { sourceId: _, ...rest } = occlusion
  return rest
}

function withDepth(
  transform: NonNullable<TimelineItem['transform']>,
  depth: number | undefined,
): NonNullable<TimelineItem['transform']> {
  // Takes the key out altogether instead of leaving it set to undefined.
  const { depth: _, ...rest } = transform
  return depth === undefined ? rest : { ...rest, depth }
}
