import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { numberWithin, type Reader } from '../values/field-readers'

/** A number within the limits of that property of the catalogue. */
export function numberOfProperty(key: string): Reader<number> {
  return numberWithin(...propertyDefinition(key)!.limits)
}
