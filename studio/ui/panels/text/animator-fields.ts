/*
 * Makes the default text animators and selectors, changes one of them inside a text item, and
 * tells how an animator's number is shown in the panel. A new animator gets its selector from
 * newSelector, and withSelector goes through withAnimator, so both edits give back a patch that
 * holds only textAnimators. The item itself is left as it was; the caller has to commit the patch.
 */
import { textAnimatorPropertyMeta } from '@/animation/properties/animatable-properties'
import { newId } from '@/base/ids'
import type { TextIn } from '@/base/translate'
import type { TextAnimator, TextAnimatorProperties, TextItem, TextSelector } from '@/document/records'
import type { FieldFormat } from '../inspector/field-format'

export type AnimatorProperty = keyof TextAnimatorProperties

interface PropertyGroup {
  /** What a letter has that is fully moved, when the group is new. */
  initial: TextAnimatorProperties[AnimatorProperty]
  /** Numbers that can have keys; a colour or a plain number has none. */
  fields?: readonly TextIn<'textAnimators.fields'>[]
}

/**
 * The Record type asks for an entry for each key of TextAnimatorProperties, so a property added
 * there does not compile until it has one here. Pairs list their fields in the order of the array,
 * X before Y.
 */
export const ANIMATOR_GROUPS: Readonly<Record<AnimatorProperty, PropertyGroup>> = {
  position: { initial: [0, 40], fields: ['positionX', 'positionY'] },
  positionZ: { initial: 0, fields: ['positionZ'] },
  scale: { initial: [50, 50], fields: ['scaleX', 'scaleY'] },
  rotation: { initial: 45, fields: ['rotation'] },
  rotationX: { initial: 90, fields: ['rotationX'] },
  rotationY: { initial: 90, fields: ['rotationY'] },
  skew: { initial: 20, fields: ['skew'] },
  skewAxis: { initial: 0, fields: ['skewAxis'] },
  opacity: { initial: 0, fields: ['opacity'] },
  fillColor: { initial: '#3b9bff' },
  fillAlpha: { initial: 0 },
  strokeColor: { initial: '#3b9bff' },
  strokeAlpha: { initial: 0 },
  frontColor: { initial: '#3b9bff' },
  bevelColor: { initial: '#3b9bff' },
  sideColor: { initial: '#3b9bff' },
  strokeWidth: { initial: 4, fields: ['strokeWidth'] },
  tracking: { initial: 20, fields: ['tracking'] },
  blur: { initial: 10, fields: ['blur'] },
  anchorPoint: { initial: [0, 0], fields: ['anchorPointX', 'anchorPointY'] },
  anchorPointZ: { initial: 0, fields: ['anchorPointZ'] },
}

export const SELECTOR_TYPES = ['range', 'stagger', 'wiggly', 'expression'] as const

/** The letters rise into view one by one. */
export function newAnimator(name: string): TextAnimator {
  // The properties describe a letter that is fully moved: unseen and 40 away on the second axis.
  // The stagger selector then lets the letters leave that state in turn.
  return {
    id: newId(),
    name,
    enabled: true,
    properties: { opacity: 0, position: [0, 40] },
    selectors: [newSelector('stagger')],
  }
}

export function newSelector(type: TextSelector['type']): TextSelector {
  // Without "as const" the two words would widen to plain strings, which the selector types do not
  // take.
  const shared = { id: newId(), mode: 'add', basedOn: 'characters' } as const
  // There is no default branch: under strict checks a selector type without a case here fails to
  // compile.
  switch (type) {
    case 'range':
      return {
        ...shared,
        type,
        units: 'percentage',
        shape: 'square',
        start: 0,
        end: 100,
        offset: 0,
        amount: 100,
        smoothness: 100,
        easeHigh: 0,
        easeLow: 0,
      }
    case 'stagger':
      return {
        ...shared,
        type,
        easing: 'ease-out',
        order: 'forward',
        direction: 'in',
        delayFrames: 2,
        durationFrames: 12,
        startFrame: 0,
      }
    case 'wiggly':
      return {
        ...shared,
        type,
        maxAmount: 100,
        minAmount: -100,
        wigglesPerSecond: 2,
        correlation: 50,
        temporalPhase: 0,
        spatialPhase: 0,
        lockDimensions: false,
        randomSeed: 0,
      }
    // Here amount is the source of a script and therefore a string, while the range selector keeps
    // a number under the same name.
    case 'expression':
      return { ...shared, type, amount: '100' }
  }
}

/** The item's animators with one of them changed. */
export function withAnimator(
  item: TextItem,
  id: string,
  change: (animator: TextAnimator) => TextAnimator,
): Pick<TextItem, 'textAnimators'> {
  // An item without animators gives undefined, and an id that none of them has gives a new array
  // of the same animators.
  return {
    textAnimators: item.textAnimators?.map((animator) => (animator.id === id ? change(animator) : animator)),
  }
}

export function withSelector(
  item: TextItem,
  animatorId: string,
  selectorId: string,
  fields: object,
): Pick<TextItem, 'textAnimators'> {
  // The cast hides a mismatch from the compiler, so the caller must pass only fields that this
  // type of selector has.
  return withAnimator(item, animatorId, (animator) => ({
    ...animator,
    selectors: animator.selectors.map((selector) =>
      selector.id === selectorId ? ({ ...selector, ...fields } as TextSelector) : selector,
    ),
  }))
}

/** Of a number that can have keys. */
export function animatorFieldFormat(key: string): FieldFormat {
  const meta = textAnimatorPropertyMeta(key)
  // A key without metadata still gets a usable format, with no unit and no limits.
  if (!meta) return { scale: 1, step: 1 }
  const { unit, limits } = meta
  // Limits of exactly 0 and 1 mark a share, which is shown in percent: with scale 100 a stored 0.5
  // reads as 50, and the limits become 0 and 100. Other limits stay as they are.
  const isShare = limits[0] === 0 && limits[1] === 1
  const scale = isShare ? 100 : 1
  return {
    scale,
    step: 1,
    unit: isShare ? '%' : unit || undefined,
    min: limits[0] * scale,
    max: limits[1] * scale,
  }
}
