import { numericProperty } from '@quobrix/agent-core/catalogue/properties'
import { numberWithin, type Reader } from './field-readers'

/** A number within the limits of that property of the catalogue. */
export function numberOfProperty(key: string): Reader<number> {
  return numberWithin(...numericProperty(key).limits)
}

/** Fields that bear the names of their properties. */
export function numbersOfProperties<Key extends string>(...keys: Key[]): Record<Key, Reader<number>> {
  return Object.fromEntries(keys.map((key) => [key, numberOfProperty(key)])) as Record<Key, Reader<number>>
}
