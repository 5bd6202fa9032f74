import { byFrame } from '@/document/core/keyframe-edits'
import { moveSpans, shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import type { ItemKeyframes } from '@/document/records'
import { type AnyKey, applicationOf, changeLaneKeys, type Layer, lanesOf } from './layer-lanes'
import { applicationsByKeys, type KeyedApplication } from './preset-applications'
import { settingsOfProperty } from './preset-plans'

export interface ExitMoves {
  /** Frames by which the keys of each application move. */
  moves: Map<string, number>
  /** Applications that find no room in the clip: their keys wait beyond its end. */
  parked: string[]
}

/** Where the exits of a clip go when its end has moved, or when it is a new piece of a cut one. */
export function planExitMovesAfterLengthChange(after: Layer, before: Layer): ExitMoves {
  if (!after.keyframes) return { moves: new Map(), parked: [] }
  const newLast = after.item.durationInFrames - 1
  const oldLast = before.item.durationInFrames - 1
  const keyedBefore = applicationsByKeys(before.keyframes)
  const keyed = applicationsByKeys(after.keyframes)
  const parked = new Set((after.item.parkedExitIds ?? []).filter((id) => keyed.has(id)))
  const moves = new Map<string, number>()
  for (const [id, application] of keyed) {
    const earlier = keyedBefore.get(id)
    if (application.slot !== 'out' || !earlier) continue
    const isParked = parked.has(id)
    const lastKey = Math.max(...application.frames)
    const lastKeyBefore = Math.max(...earlier.frames)
    // An exit that an earlier piece of a cut clip kept beyond its end.
    if (!isParked && lastKeyBefore > oldLast) continue
    // The edit itself moved it.
    if (after.item.id === before.item.id && !isSameFrames(application.frames, earlier.frames)) continue
    const shift = isParked
      ? newLast - application.atFrame - lastKey
      : newLast - (oldLast - lastKeyBefore) - lastKey
    if (hasRoom(after.keyframes, id, application, shift)) {
      parked.delete(id)
      if (shift !== 0) moves.set(id, shift)
    } else parked.add(id)
  }
  return { moves, parked: [...parked] }
}

/**
 * The animation of a clip whose start moved later by these frames: its keys stay on the picture, and its entrance goes
 * with the start unless other keys are in the way.
 */
export function keepKeysOnPicture(keyframes: ItemKeyframes, frames: number): ItemKeyframes {
  return moveWithEdge(shiftItemKeyframes(keyframes, keyframes.itemId, frames), 'in', frames)
}

/** Entrances with the start of the clip, or exits with its end, unless other keys are in the way. */
export function moveWithEdge(keyframes: ItemKeyframes, slot: 'in' | 'out', frames: number): ItemKeyframes {
  const moving = [...applicationsByKeys(keyframes)].filter(
    ([id, application]) => application.slot === slot && hasRoom(keyframes, id, application, frames),
  )
  if (moving.length === 0) return keyframes
  return moveApplicationKeys(keyframes, new Map(moving.map(([id]) => [id, frames])))
}

/**
 * The animation of a layer in which time came or went. Of keys that come to lie on one frame the last one counts;
 * entrances and exits go with the edges of the layer.
 */
export function moveKeysInside(keyframes: ItemKeyframes, placeOf: (frame: number) => number): ItemKeyframes {
  const applications = applicationsByKeys(keyframes)
  const isAtEdge = (key: AnyKey) => {
    const slot = applications.get(applicationOf(key)?.applicationId ?? '')?.slot
    return slot === 'in' || slot === 'out'
  }
  const moved = changeLaneKeys(keyframes, (keys) => {
    const keyByPlace = new Map<number, AnyKey>()
    for (const key of keys) {
      if (isAtEdge(key)) continue
      const frame = placeOf(key.frame)
      keyByPlace.set(frame, frame === key.frame ? key : { ...key, frame })
    }
    return [...keys.filter(isAtEdge), ...keyByPlace.values()].sort(byFrame)
  })
  return moved.behaviours ? { ...moved, behaviours: moveSpans(moved.behaviours, placeOf) } : moved
}

export function moveApplicationKeys(
  keyframes: ItemKeyframes,
  moves: ReadonlyMap<string, number>,
): ItemKeyframes {
  return changeLaneKeys(keyframes, (keys) => {
    const shifted = keys.map((key) => {
      const shift = moves.get(applicationOf(key)?.applicationId ?? '')
      return shift ? { ...key, frame: key.frame + shift } : key
    })
    return shifted.some((key, at) => key !== keys[at]) ? shifted.sort((a, b) => a.frame - b.frame) : keys
  })
}

/** Its keys stay in the clip and clear of all others that move the same settings. */
function hasRoom(
  keyframes: ItemKeyframes,
  id: string,
  { frames, settings }: KeyedApplication,
  shift: number,
): boolean {
  const from = Math.min(...frames) + shift
  const to = Math.max(...frames) + shift
  if (from < 0) return false
  return lanesOf(keyframes).every(
    (lane) =>
      !settingsOfProperty(lane.property).some((setting) => settings.has(setting)) ||
      lane.keyframes.every(
        (key) => applicationOf(key)?.applicationId === id || key.frame < from || key.frame > to,
      ),
  )
}

function isSameFrames(a: readonly number[], b: readonly number[]): boolean {
  return a.length === b.length && a.every((frame, at) => frame === b[at])
}
