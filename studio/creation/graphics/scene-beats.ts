import type { GraphicRetime } from '@quobrix/agent-core/graphics/parts'
import type { GraphicItem, Marker } from '@/document/records'
import { markerTriggersFor } from '@/document/values/marker-effects'
import { retimedBeat } from '@/render/layers/graphic-time'
import type { SceneBeat } from './scene-content'

/** A marker that decides when a frame of the scene shows. */
export interface BeatTrigger {
  beat?: string
  /** Of the scene. */
  sceneFrame: number
  /** Of the timeline. */
  marker: number
}

/** The beats in order, each with the frame at which it plays now. */
export function lookupSceneBeats(
  scene: { durationFrames: number },
  declared: readonly SceneBeat[],
  { retime = [], triggers = [] }: { retime?: GraphicRetime; triggers?: readonly BeatTrigger[] } = {},
): { id: string; frame: number; at: number; marker?: number }[] {
  return declared
    .toSorted((one, other) => one.frame - other.frame)
    .map(({ id, frame }) => {
      const marker = triggers.find((trigger) => holdsBeat(trigger, { id, frame }))?.marker
      return {
        id,
        frame,
        at: retimedBeat(frame, retime, scene.durationFrames),
        ...(marker !== undefined && { marker }),
      }
    })
}

/** The clip's new `retime` with these beats moved; throws a sentence when one can't be there. */
export function buildBeatRetime(
  clip: Pick<GraphicItem, 'scene' | 'retime'>,
  declared: readonly SceneBeat[],
  wanted: Readonly<Record<string, number>>,
  triggers: readonly BeatTrigger[],
): GraphicRetime | undefined {
  const moves = new Map((clip.retime ?? []).map(({ id, to }) => [id, to]))
  for (const [id, to] of Object.entries(wanted)) {
    const beat = declared.find((candidate) => candidate.id === id)
    if (!beat) throw new Error(`The scene declares no beat ${id}.`)
    const trigger = triggers.find((candidate) => holdsBeat(candidate, beat))
    if (trigger) {
      throw new Error(
        `Beat ${id} lands on its marker at frame ${trigger.marker}: move the marker, or remove its beat trigger, to move it.`,
      )
    }
    moves.set(id, to)
  }
  const beats = declared.toSorted((one, other) => one.frame - other.frame)
  // From the last one back, each leaves a frame to the beat after it.
  let next = clip.scene.durationFrames
  const places = beats
    .toReversed()
    .map(({ id, frame }) => {
      next = frame === 0 ? 0 : Math.round(Math.min(moves.get(id) ?? frame, next - 1))
      return next
    })
    .reverse()
  const retime = beats.flatMap(({ id, frame: from }, at) => {
    const to = places[at]!
    if (to <= (places[at - 1] ?? -1)) throw new Error(`The beat ${id} has no room after the one before it.`)
    return to === from ? [] : [{ id, from, to }]
  })
  return retime.length > 0 ? retime : undefined
}

/** What markers place on the clip. */
export function markerBeatTriggers(
  markers: readonly Marker[],
  { id, originId }: Pick<GraphicItem, 'id' | 'originId'>,
): BeatTrigger[] {
  return markerTriggersFor(markers, id, 'beat', originId).flatMap(
    ({ marker, trigger: { beat, sceneFrame } }) =>
      sceneFrame === undefined ? [] : [{ sceneFrame, marker: marker.frame, ...(beat && { beat }) }],
  )
}

function holdsBeat({ beat, sceneFrame }: BeatTrigger, { id, frame }: SceneBeat): boolean {
  return beat === undefined ? sceneFrame === frame : beat === id
}
