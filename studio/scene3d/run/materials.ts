/*
 * Completes a layer's material from the property catalogue's defaults, either for given values or
 * for the item as its keyframes leave it at a frame.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { ItemKeyframes, MaterialOptions, TimelineItem } from '@/document/records'
import { MATERIAL_SWITCHES } from '@/document/values/list-keys'
import type { SurfaceMaterial } from '../pass/records'

const numberOf = (key: keyof MaterialOptions) => propertyDefinition(key)?.defaultValue ?? 0

/**
 * Built once when the module loads and shared, so callers get a spread copy and never this object.
 */
const DEFAULTS: SurfaceMaterial = {
  ...MATERIAL_SWITCHES,
  lightTransmission: numberOf('lightTransmission'),
  ambient: numberOf('ambient'),
  diffuse: numberOf('diffuse'),
  specularIntensity: numberOf('specularIntensity'),
  specularShininess: numberOf('specularShininess'),
  metal: numberOf('metal'),
}

/** How a layer takes light, with every field set; numbers in percent. */
export function materialDefaults(material: Partial<MaterialOptions> = {}): SurfaceMaterial {
  // The given values come last and win. Gaps go first, because spreading an undefined field would
  // wipe out its default.
  return { ...DEFAULTS, ...withoutGaps(material) }
}

/** The layer's material at a frame of the timeline. */
export function materialAt(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): SurfaceMaterial {
  // Keyframes count from the start of the clip: frame 50 of an item from 30 is evaluated at 20.
  return materialDefaults(evaluateItemAtFrame(item, keyframes, frame - item.from, fps).material)
}
