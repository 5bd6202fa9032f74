import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import type { MaterialOptions } from '@/document/records'
import type { SurfaceMaterial } from '../pass/records'

const numberOf = (key: keyof MaterialOptions) => propertyDefinition(key)?.defaultValue ?? 0

const DEFAULTS: SurfaceMaterial = {
  castsShadows: 'off',
  acceptsShadows: 'on',
  acceptsLights: true,
  lightTransmission: numberOf('lightTransmission'),
  ambient: numberOf('ambient'),
  diffuse: numberOf('diffuse'),
  specularIntensity: numberOf('specularIntensity'),
  specularShininess: numberOf('specularShininess'),
  metal: numberOf('metal'),
}

/** How a layer takes light, with every field set; numbers in percent. */
export function materialDefaults(material: Partial<MaterialOptions> = {}): SurfaceMaterial {
  const given = Object.entries(material).filter(([, value]) => value !== undefined)
  return { ...DEFAULTS, ...Object.fromEntries(given) }
}
