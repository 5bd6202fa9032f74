import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { EasingConfig, TemporalHandle } from '@/document/records'
import { editKeys, setKeyframeTiming } from './key-edits'
import { axisProxyOf } from './key-rows'
import { findKeyMeta, type KeySheet, refsOf } from './key-sheet'
import { editSelectedKeys } from './selected-keys'

export type EaseSide = 'both' | 'in' | 'out'

/** Comes to rest over a third of the way, as the eye expects it. */
const EASY_EASE: TemporalHandle = { influence: 33.3, speed: 0 }
const EASY_EASING: Record<EaseSide, EasingId> = { both: 'ease-in-out', in: 'ease-out', out: 'ease-in' }

type TimingEdit = Parameters<typeof setKeyframeTiming>[2]

export function easyEase(side: EaseSide): void {
  editSelectedTiming(easyEaseTiming(side))
}

/** Colours have no speed: theirs is a plain easing. */
export function easyEaseTiming(side: EaseSide): TimingEdit {
  return (key) => {
    if (typeof key.value === 'string') return { own: { easing: EASY_EASING[side], easingConfig: undefined } }
    const { temporalEase } = key
    return {
      own: {
        temporalEase: {
          ...temporalEase,
          ...(side !== 'out' && { in: EASY_EASE }),
          ...(side !== 'in' && { out: EASY_EASE }),
        },
        ...(key.easing === 'hold' && { easing: 'linear' as const, easingConfig: undefined }),
      },
    }
  }
}

export function setSelectedEasing(easing: EasingId, easingConfig?: EasingConfig): void {
  editSelectedTiming(easingTiming(easing, easingConfig))
}

/** Speeds at the keys would win over an easing: those of the way to the next key go. */
export function easingTiming(easing: EasingId, easingConfig?: EasingConfig): TimingEdit {
  return ({ temporalEase }) => ({
    own: { easing, easingConfig, temporalEase: temporalEase?.in && { in: temporalEase.in } },
    nextLosesIncoming: true,
  })
}

export function setSelectedVelocity(velocity: { in?: TemporalHandle; out?: TemporalHandle }): void {
  editSelectedTiming(({ temporalEase }) => ({ own: { temporalEase: { ...temporalEase, ...velocity } } }))
}

/** A key of the position between two others may take its time from the path. */
export function canToggleRoving(sheet: KeySheet, keyframeId: string): boolean {
  const meta = findKeyMeta(sheet, keyframeId)
  if (!meta || axisProxyOf(meta.property)?.property !== 'position') return false
  const keys = sheet.keysByProperty.get(meta.property) ?? []
  const at = keys.findIndex((key) => key.id === keyframeId)
  return at > 0 && at < keys.length - 1
}

export function toggleRoving(sheet: KeySheet, keyframeId: string): void {
  if (!canToggleRoving(sheet, keyframeId)) return
  const roving = findKeyMeta(sheet, keyframeId)?.keyframe.roving ? undefined : true
  const itemId = sheet.item.id
  editKeys('UPDATE_KEYFRAMES', { itemId, count: 1 }, () =>
    setKeyframeTiming(itemId, refsOf(sheet, [keyframeId]), () => ({ own: { roving } })),
  )
}

function editSelectedTiming(timingOf: TimingEdit): void {
  editSelectedKeys('UPDATE_KEYFRAMES', (itemId, refs) => setKeyframeTiming(itemId, refs, timingOf))
}
