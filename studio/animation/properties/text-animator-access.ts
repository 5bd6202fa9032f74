/*
 * Reads and writes one number of a text animator, or of one of its selectors when the key has a
 * `selectorId`. The animator is found by id first, then the selector within it. For an animator's
 * own properties both directions go through `PAIRS`, because position, scale and anchor point are
 * keyed one axis at a time but stored as pairs.
 */
import type { PropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { patchItem } from '@/document/core/item-patch'
import type { TextAnimator, TextAnimatorProperties, TextSelector } from '@/document/records'
import type { PropertyAccess } from './property-access'

type TextAnimatorKey = Extract<PropertyKey, { kind: 'textAnimator' }>

/** Fields that are one number of a pair, with what the other has while unset. */
const PAIRS: Readonly<
  Record<string, { name: 'position' | 'scale' | 'anchorPoint'; at: 0 | 1; rest: number }>
> = {
  positionX: { name: 'position', at: 0, rest: 0 },
  positionY: { name: 'position', at: 1, rest: 0 },
  scaleX: { name: 'scale', at: 0, rest: 100 },
  scaleY: { name: 'scale', at: 1, rest: 100 },
  anchorPointX: { name: 'anchorPoint', at: 0, rest: 0 },
  anchorPointY: { name: 'anchorPoint', at: 1, rest: 0 },
}

/** A setting of a text animator, or of one of its selectors. */
export function textAnimatorAccess({ animatorId, selectorId, field }: TextAnimatorKey): PropertyAccess {
  return {
    read(item) {
      const animator = item.textAnimators?.find(({ id }) => id === animatorId)
      if (!animator) return undefined
      return selectorId
        ? readSelector(
            animator.selectors.find(({ id }) => id === selectorId),
            field,
          )
        : readAnimator(animator.properties, field)
    },
    write(item, value) {
      const number = Number(value)
      return patchItem(item, {
        textAnimators: item.textAnimators?.map((animator) => {
          // Animators that don't match keep their identity; the matching one is copied on the way
          // to the field.
          if (animator.id !== animatorId) return animator
          if (!selectorId)
            return { ...animator, properties: writeAnimator(animator.properties, field, number) }
          return { ...animator, selectors: writeSelector(animator, selectorId, field, number) }
        }),
      })
    },
  }
}

function readAnimator(properties: TextAnimatorProperties, field: string): number | undefined {
  const pair = PAIRS[field]
  // `scaleY` reads `properties.scale[1]`; an unset pair gives undefined rather than its resting
  // value.
  return pair ? properties[pair.name]?.[pair.at] : (properties[field as 'rotation'] as number | undefined)
}

function writeAnimator(
  properties: TextAnimatorProperties,
  field: string,
  value: number,
): TextAnimatorProperties {
  const pair = PAIRS[field]
  if (!pair) return { ...properties, [field]: value }
  // Writing `scaleX` as 50 with no scale stored gives [50, 100], so the other axis stays at rest.
  const values = properties[pair.name] ?? [pair.rest, pair.rest]
  return { ...properties, [pair.name]: values.with(pair.at, value) }
}

function readSelector(selector: TextSelector | undefined, field: string): number | undefined {
  // `Object.hasOwn` keeps inherited names such as `toString` out, and the type check below turns
  // false and text into undefined.
  const value = selector && Object.hasOwn(selector, field) && selector[field as keyof TextSelector]
  return typeof value === 'number' ? value : undefined
}

function writeSelector(
  animator: TextAnimator,
  selectorId: string,
  field: string,
  value: number,
): TextSelector[] {
  // A selector takes a write just where the field already holds a number, so a key can't add a
  // field or put a number in place of text.
  return animator.selectors.map((selector) =>
    selector.id === selectorId && readSelector(selector, field) !== undefined
      ? { ...selector, [field]: value }
      : selector,
  )
}
