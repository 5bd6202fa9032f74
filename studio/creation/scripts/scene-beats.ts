/*
 * Works out what a sequence of beats needs beyond its layers: a gentle drift on beats that ask for
 * it, one shared track, and transitions on the cuts between them. Problems are gathered as issues
 * that point into the plan, so one bad entry does not stop the rest. The drift is returned as
 * ordinary preset calls, while joining writes the track straight onto the layers it is given.
 */
import { findTransitionPreset, listPresets, suggestPresetId } from '@/animation/presets/catalogue'
import { lookUp } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import type { SceneLayer, ScriptScene } from '@/executor/records'
import type { PlanIssue } from '../records'
import type { PlanCall } from './call-schema'
import { precompOwners, targetOf } from './plan-references'
import type { ScenePlan } from './plan-schema'

/**
 * Preset ids carry this prefix; it is stripped from the names that messages suggest or list.
 */
const TRANSITION = 'transition:'

/** A slow drift for the beats that ask for one and that nothing else moves. */
export function ambientCalls(plan: ScenePlan): { calls: PlanCall[]; issues: PlanIssue[] } {
  const calls: PlanCall[] = []
  const issues: PlanIssue[] = []
  const owners = precompOwners(plan)
  for (const [at, { beats, ambient = [] }] of plan.sequences.entries()) {
    for (const [index, beat] of beats.entries()) {
      // The ambient list runs parallel to the beats, and a missing entry means no drift.
      if (!ambient[index]) continue
      // A click counts when either its own node or its target lies inside the beat, however deeply
      // nested.
      const isClickedIn = plan.animations.some(
        (call) =>
          call.recipe === 'click' && [call.node, targetOf(call)!.id].some((id) => isInside(id, beat, owners)),
      )
      if (isClickedIn) {
        const message = `Beat “${beat}” shows a product screen (a cursor clicks in it): real screens hold still, so it takes no ambient push. Drop ambient there; move the camera only on purpose, with anim.zoom onto what the click changes.`
        issues.push({ pointer: `/sequences/${at}/ambient/${index}`, message })
      } else if (!plan.animations.some(({ node, recipe }) => node === beat && recipe !== 'zoom')) {
        // Reached only when no call but a zoom animates the beat itself. Calls on nodes inside the
        // beat do not prevent the drift.
        calls.push({ recipe: 'preset', node: beat, preset: 'motion:drift' })
      }
    }
  }
  return { calls, issues }
}

/** Puts each sequence on one track, and its transitions onto the cuts. */
export function joinBeats(
  { sequences }: ScenePlan,
  { layers, compositions }: Pick<ScriptScene, 'layers' | 'compositions'>,
  fps: number,
): { transitions: ScriptScene['transitions']; issues: PlanIssue[] } {
  const transitions: ScriptScene['transitions'] = []
  const issues: PlanIssue[] = []
  const layerByNode = new Map(layers.map((layer) => [layer.node, layer]))
  for (const [at, sequence] of sequences.entries()) {
    const beats = sequence.beats.map((beat) => lookUp(layerByNode, beat))
    // Changes the caller's layers in place. All beats of the first sequence get “sequence-0”,
    // which tells them apart from those of other sequences.
    for (const layer of beats) layer.track = `sequence-${at}`
    // Entry 0 belongs to the cut between beats 0 and 1, and so on. An empty entry leaves a plain
    // cut.
    for (const [index, transition] of sequence.transitions.entries()) {
      if (!transition) continue
      const pointer = `/sequences/${at}/transitions/${index}`
      const refuse = (message: string) => issues.push({ pointer, message })
      const preset = findTransitionPreset(transition.preset)
      if (!preset) {
        refuse(unknownTransition(transition.preset))
        continue
      }
      // The entry at an index needs a beat on both sides, so a sequence must have fewer
      // transitions than beats.
      const [left, right] = [beats[index]!, beats[index + 1]!]
      const wanted = lengthInFrames(transition.duration, fps)
      // A transition can last only as long as the left beat has frames left to play. If 20 frames
      // are wanted and a composition of 105 shows 90, it gets 15.
      const durationFrames = Math.min(wanted, spareFrames(left, compositions))
      if (durationFrames < 1)
        refuse(`beat “${left.item.label}” has no time past its cut to play the transition.`)
      else {
        transitions.push({
          leftItemId: left.item.id,
          rightItemId: right.item.id,
          presetId: preset.id,
          durationFrames,
        })
      }
    }
  }
  return { transitions, issues }
}

/** How long the beat's composition runs past what shows of it. */
function spareFrames({ node, item }: SceneLayer, compositions: ScriptScene['compositions']): number {
  // A beat without a composition counts as 0 frames long, so the result is negative and joinBeats
  // refuses its transition.
  const { durationInFrames = 0 } = compositions.find((composition) => composition.node === node) ?? {}
  return durationInFrames - item.durationInFrames
}

function unknownTransition(preset: string): string {
  const name = preset.replace(TRANSITION, '')
  // Offers the nearest name if there is one, and otherwise lists them all.
  const near = suggestPresetId(name, 'transition')?.replace(TRANSITION, '')
  return near
    ? `No transition is called ${preset}; did you mean ${near}?`
    : `No transition is called ${preset}. There are ${namesOfTransitions().join(', ')}.`
}

function namesOfTransitions(): string[] {
  return listPresets({ library: 'transition' }).map(({ id }) => id.replace(TRANSITION, ''))
}

function isInside(id: string, beat: string, owners: ReadonlyMap<string, string>): boolean {
  // Climbs from owner to owner until it meets the beat or runs out. A button in a card in the beat
  // is found on the second step. The beat is not inside itself, and the owners must not form a
  // circle or the loop would not end.
  for (let owner = owners.get(id); owner; owner = owners.get(owner)) if (owner === beat) return true
  return false
}
