import { byFrame, putKeys } from '@/document/core/keyframe-edits'
import type { LaneKeyframes } from '@/document/core/keyframes-store'
import type {
  DiscreteKeyframe,
  ItemKeyframes,
  Keyframe,
  PresetSource,
  TimelineItem,
  VectorKeyframe,
} from '@/document/records'

/** An item with its animation, for rules that change both. */
export interface Layer {
  item: TimelineItem
  keyframes: ItemKeyframes | undefined
}

export type AnyKey = Keyframe | VectorKeyframe | DiscreteKeyframe

/** Scalar lanes, then vector lanes, then switches. */
export function lanesOf(keyframes: ItemKeyframes | undefined): LaneKeyframes[] {
  const { properties = [], vectorProperties = [], discreteProperties = [] } = keyframes ?? {}
  return [
    ...properties.map((lane) => ({ kind: 'scalar' as const, ...lane })),
    ...vectorProperties.map((lane) => ({ kind: 'vector' as const, ...lane })),
    ...discreteProperties.map((lane) => ({ kind: 'discrete' as const, ...lane })),
  ]
}

/** Every lane with the keys that it shall have; the same container when all stay. A lane left empty goes. */
export function changeLaneKeys(
  keyframes: ItemKeyframes,
  change: (keys: readonly AnyKey[], lane: LaneKeyframes) => readonly AnyKey[],
): ItemKeyframes {
  const lanes = lanesOf(keyframes)
  const next = lanes.map((lane) => {
    const keys = change(lane.keyframes, lane)
    const isSame =
      keys.length === lane.keyframes.length && keys.every((key, at) => key === lane.keyframes[at])
    return isSame ? lane : ({ ...lane, keyframes: keys } as LaneKeyframes)
  })
  return next.every((lane, at) => lane === lanes[at]) ? keyframes : withLanes(keyframes, next)
}

/** Puts keys into their lanes; those that stand on the same frames give way. */
export function addLaneKeys(keyframes: ItemKeyframes, added: readonly LaneKeyframes[]): ItemKeyframes {
  const lanes = lanesOf(keyframes)
  for (const lane of added) {
    const at = lanes.findIndex(({ kind, property }) => kind === lane.kind && property === lane.property)
    const current = lanes[at]
    if (!current) lanes.push({ ...lane, keyframes: [...lane.keyframes].sort(byFrame) } as LaneKeyframes)
    else {
      const { lane: keys } = putKeys<AnyKey>(current.keyframes, lane.keyframes)
      lanes[at] = { ...current, keyframes: keys } as LaneKeyframes
    }
  }
  return withLanes(keyframes, lanes)
}

/** The application that wrote a key; nothing for a key of a person or of group states. */
export function applicationOf({ source }: Pick<AnyKey, 'source'>): PresetSource | undefined {
  return source && !('kind' in source) ? source : undefined
}

function withLanes(keyframes: ItemKeyframes, lanes: readonly LaneKeyframes[]): ItemKeyframes {
  const filled = lanes.filter((lane) => lane.keyframes.length > 0)
  const ofKind = <Kind extends LaneKeyframes['kind']>(wanted: Kind) =>
    filled.flatMap((lane) => {
      if (lane.kind !== wanted) return []
      const { kind: _kind, ...rest } = lane
      return [rest as Omit<Extract<LaneKeyframes, { kind: Kind }>, 'kind'>]
    })
  const vectorProperties = ofKind('vector')
  const discreteProperties = ofKind('discrete')
  const { vectorProperties: _vectors, discreteProperties: _switches, ...rest } = keyframes
  return {
    ...rest,
    properties: ofKind('scalar'),
    ...(vectorProperties.length > 0 && { vectorProperties }),
    ...(discreteProperties.length > 0 && { discreteProperties }),
  }
}
