/*
 * Guards the keys that animation calls leave on a run against each other. `checkConflicts` and
 * `checkPathKeys` refuse the call outright, while `collapseDuplicates` thins a list of keys and
 * notes its findings in `run.issues`. They rely on `run.origins`, which maps the key objects
 * themselves to the call that made them, so a copied key would lose its origin.
 */
import { settingsOfProperty } from '@/animation/presets/preset-plans'
import { isVectorProperty, vectorPropertyOf } from '@/animation/properties/vector-components'
import { lookUp } from '@/base/known-entries'
import { type AnimationRun, type KeyOrigin, refuseCall, type SceneKey } from './animation-run'

/** The keys of one call on one layer, either of a ready-made look or plain ones. */
interface KeySpan {
  itemId: string
  origin: KeyOrigin
  isLook: boolean
  /**
   * Per setting, the first and last frame that the call keys, both included.
   */
  frames: Map<string, { from: number; to: number }>
}

/** A look and plain keys may not move the same setting at the same time. */
export function checkConflicts(run: AnimationRun, added: readonly SceneKey[], origin: KeyOrigin): void {
  if (added.length === 0) return
  // The added keys are already in `run.origins`; without this filter they would count as earlier
  // ones too.
  const isNew = new Set(added)
  const earlier = spansOf(
    run,
    [...run.origins.keys()].filter((key) => !isNew.has(key)),
  )
  for (const mine of spansOf(run, added)) {
    for (const theirs of earlier) {
      // Two looks may overlap, and so may two sets of plain keys; the keys of a single call never
      // conflict with each other.
      if (theirs.itemId !== mine.itemId || theirs.isLook === mine.isLook || theirs.origin === mine.origin)
        continue
      const shared = [...mine.frames.keys()].filter((setting) => {
        const [own, other] = [lookUp(mine.frames, setting), theirs.frames.get(setting)]
        // Both ends count: spans 0–10 and 10–20 share frame 10 and conflict, 0–10 and 11–20 do
        // not.
        return other && own.from <= other.to && other.from <= own.to
      })
      if (shared.length === 0) continue
      const label = run.layers.find(({ item }) => item.id === mine.itemId)?.item.label ?? mine.itemId
      const [verb, otherVerb] = mine.isLook ? ['would move', 'keys'] : ['keys', 'moves']
      const what = shared.length === 1 ? 'it' : 'them'
      refuseCall(
        `${origin.call} ${verb} “${label}”’s ${shared.join(', ')} over frames ${rangeOf(mine, shared)}, where ${theirs.origin.call} ${otherVerb} ${what} over frames ${rangeOf(theirs, shared)}; a script states every look on purpose, so time them apart or key the move yourself.`,
      )
    }
  }
}

/** Of the keys of a layer, property and frame the last one stays; a different value of another call is an issue. */
export function collapseDuplicates<Key extends SceneKey>(run: AnimationRun, keys: readonly Key[]): Key[] {
  const kept = new Map<string, Key>()
  for (const key of keys) {
    const place = `${key.itemId} ${key.property} ${key.frame}`
    const before = kept.get(place)
    // Setting a place again keeps its position in the map, so the result has the order of first
    // appearance with the last key's value.
    kept.set(place, key)
    const [earlier, later] = [before && run.origins.get(before), run.origins.get(key)]
    // Silent where an origin is unknown, where the earlier key belongs to a look, or where one
    // call keyed the place twice.
    if (!before || !earlier || !later || isLookKey(before) || earlier.index === later.index) continue
    // Compares by content, so equal values in separate objects are no issue.
    if (JSON.stringify(before.value) === JSON.stringify(key.value)) continue
    const label = run.layers.find(({ item }) => item.id === key.itemId)?.item.label
    const message = `${later.call} keys “${label}”’s ${key.property} at frame ${key.frame}, where ${earlier.call} keys it differently; key one, or key them at different frames.`
    // Noted rather than refused, so the remaining keys are still gone through; the pointer names
    // the later of the two calls.
    run.issues.push({ pointer: `/animations/${later.index}`, message })
  }
  return [...kept.values()]
}

/** What moves on a path of points takes no keys of its single numbers. */
export function checkPathKeys({ vectorKeyframes, keyframes, layers, origins }: AnimationRun): void {
  for (const { node, item } of layers) {
    const path = vectorKeyframes.find(({ itemId }) => itemId === item.id)
    const other =
      path &&
      keyframes.find(
        ({ itemId, property }) => itemId === item.id && vectorPropertyOf(property) === path.property,
      )
    if (!path || !other) continue
    const call = origins.get(path)?.call
    refuseCall(
      `“${node}” moves on a ${path.property} path${call ? ` (${call} keys it)` : ''} and ${origins.get(other)?.call ?? 'a key'} keys its ${other.property} too: a layer takes one or the other. Put that move into the ${path.property} keys, or put “${node}” in a group and give the group one of them. Its ${other.property} option is only where it rests, never a key.`,
    )
  }
}

function spansOf({ origins }: AnimationRun, keys: readonly SceneKey[]): KeySpan[] {
  const spans = new Map<string, KeySpan>()
  for (const key of keys) {
    const { itemId, property, frame } = key
    const origin = lookUp(origins, key)
    const isLook = isLookKey(key)
    // One span per layer, call and kind, so a call that makes both look keys and plain ones gets
    // two.
    const place = `${itemId} ${origin.index} ${isLook}`
    const span = spans.get(place) ?? { itemId, origin, isLook, frames: new Map() }
    spans.set(place, span)
    // A vector property counts as the settings it moves, so it can meet a key of one of its single
    // numbers.
    for (const setting of isVectorProperty(property) ? settingsOfProperty(property) : [property]) {
      const { from, to } = span.frames.get(setting) ?? { from: frame, to: frame }
      // Widens in either direction, as keys may come unsorted: frames 12, 0 and 30 give 0–30.
      span.frames.set(setting, { from: Math.min(from, frame), to: Math.max(to, frame) })
    }
  }
  return [...spans.values()]
}

/**
 * One range around all the settings named: 0–10 for one and 5–20 for another are told as 0–20.
 */
function rangeOf({ frames }: KeySpan, settings: readonly string[]): string {
  const ranges = settings.map((setting) => lookUp(frames, setting))
  return `${Math.min(...ranges.map(({ from }) => from))}–${Math.max(...ranges.map(({ to }) => to))}`
}

function isLookKey(key: SceneKey): boolean {
  return key.source !== undefined
}
