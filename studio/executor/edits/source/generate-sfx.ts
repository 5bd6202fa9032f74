/*
 * Renders a sound effect on the device and either adds it to the library or also places it on the
 * timeline. The frames decide between two plans: without them the import is the whole job, and
 * with them validate hands one clip for each frame to placeAudio, whose own plan then does the
 * placing. The sound is rendered before a plan is returned, but enters the library only in
 * validate.
 */
import { SFX_KINDS } from '@quobrix/agent-core/catalogue/audio-effects'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { renderSoundEffect } from '@/audio/sfx/sound-effects'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { musicMarkerFrames, timelineCutFrames } from '@/editing/clips/clip-modes'
import { discardUnplacedMedia } from '@/storage/library/unplaced-media'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import { importMadeSound, soundFile } from '../../media/made-sound'
import { SOUND_MAKER_PROVIDER } from '../../media/sound-placement'
import type { HandlerContext, ToolPlan } from '../../records'
import { workingCanvas } from '../families'
import { isBarLabel } from './bar-markers'
import { pictureEndFrame } from './picture-end'
import { placeAudio } from './place-audio'
import { resolvePlacementTrack } from './placement'

const TAG = 'quobrix-sfx'

/** Makes a sound accent on this device, and places it where it is wanted. */
export async function generateSfx(
  call: ToolCall<'generate_sfx'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { kind, atFrames, on, target, volumeDb, expectedRevision, ...settings } = call.args
  // Comes before rendering, so that a timeline without cuts or bar markers is refused before any
  // sound is made.
  const frames = soundPlacementFrames({ atFrames, on }, call.scope.compositionId)
  // The file name and the source id are built from the settings that the renderer gives back, not
  // from those in the call.
  const { channels, sampleRate, settings: used } = renderSoundEffect({ kind, ...settings })
  const { label, role } = SFX_KINDS[kind]
  const { seed, durationSeconds, pitch, brightness, intensity } = used
  const file = soundFile(`${kind}-${seed}`, channels, sampleRate)
  // The source id joins the kind and the settings with colons, so equal settings give an equal id.
  const attribution = {
    provider: SOUND_MAKER_PROVIDER,
    title: label,
    sourceId: [TAG, kind, seed, durationSeconds, pitch, brightness, intensity].join(':'),
  }
  let made: Awaited<ReturnType<typeof importMadeSound>> | undefined
  // This plan has no dispose: the imported sound is itself the result and stays in the library.
  if (!frames) {
    const summary = `Made “${label}” and added it to Assets. Place it with place_audio.`
    return {
      summary: `Make a sound: ${label}`,
      details: [fact('onDevice', 'Made on this device; the sound is yours. No timeline placement.')],
      isLasting: true,
      async validate() {
        made = await importMadeSound(context.importAsset, file, attribution)
      },
      commit: () => ({ summary, data: { asset: made?.asset } }),
    }
  }
  // The result is not used. A target that is refused here ends the call before anything is
  // imported.
  resolvePlacementTrack(target, 'audio', ItemsStore.getState().tracks)
  let placing: ToolPlan | undefined
  let isPlaced = false
  return {
    summary: `Make a sound and place it: ${label}`,
    details: [
      `At ${frames.length === 1 ? 'frame' : 'frames'} ${frames.join(', ')} (${role}).`,
      fact(
        'onDevice',
        'Made on this device; the sound is yours. No other clip moves or is cut. One Undo step.',
      ),
    ],
    async validate() {
      made = await importMadeSound(context.importAsset, file, attribution)
      const { assetId } = made.asset
      const clips = frames.map((atFrame) => ({ assetId, atFrame, role, volumeDb }))
      // Can be planned only now, because the clips need the asset id that the import gives.
      placing = await placeAudio({ ...call, args: { expectedRevision, target, clips } }, context)
    },
    commit() {
      const result = placing!.commit()
      // Stays false if the inner commit throws, and dispose then removes the new sound.
      isPlaced = true
      return { ...result, data: { ...(result.data as object), asset: made?.asset } }
    },
    async dispose() {
      // The inner plan lets go first. After that the sound is discarded only if this call brought
      // it in and it was not placed; one that the library already had is left alone.
      await placing?.dispose?.()
      if (made?.isNew && !isPlaced) await discardUnplacedMedia(call.scope.projectId, [made.asset.assetId])
    },
  }
}

/** None when the sound is only made. */
function soundPlacementFrames(
  { atFrames, on }: Pick<ToolArgs<'generate_sfx'>, 'atFrames' | 'on'>,
  compositionId: string | null,
): number[] | undefined {
  // Frames given in the call win over `on`, and lose duplicates: 90, 30, 90 becomes 30, 90.
  if (atFrames) return [...new Set(atFrames)].sort((one, other) => one - other)
  if (!on) return undefined
  const frames = on === 'cuts' ? timelineCutFrames() : markedFrames(on, compositionId)
  if (frames.length > 0) return frames
  return refuseInvalid(
    on === 'cuts'
      ? 'This timeline has no cuts between shots to place the sound on.'
      : 'No music bar markers to place the sound on. Run quobrix music fit first; it marks the bars.',
  )
}

function markedFrames(on: 'beats' | 'bars', compositionId: string | null): number[] {
  const canvas = workingCanvas(compositionId)
  // The search ends with the picture, or at the canvas limit when there is none.
  const frames = musicMarkerFrames(pictureEndFrame(canvas) ?? canvas.maxFrame)
  if (on === 'beats') return frames
  // The frames carry no labels, so bars are matched by frame with the markers named like "Bar 3".
  // A marker that was renamed no longer counts as a bar.
  const bars = new Set(
    MarkersStore.getState().markers.flatMap(({ frame, label }) => (isBarLabel(label) ? frame : [])),
  )
  return frames.filter((frame) => bars.has(frame))
}
