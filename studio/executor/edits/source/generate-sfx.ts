import { SFX_KINDS } from '@quobrix/agent-core/catalogue/audio-effects'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { GenerateSfxArgs } from '@quobrix/agent-core/tools/audio'
import { renderSoundEffect } from '@/audio/sfx/sound-effects'
import { MarkersStore } from '@/document/core/markers-store'
import { musicMarkerFrames, timelineCutFrames } from '@/editing/clips/clip-modes'
import { refuseInvalid } from '../../core/errors'
import { soundFile } from '../../media/made-sound'
import { SOUND_MAKER_PROVIDER } from '../../media/sound-placement'
import type { HandlerContext, ToolPlan } from '../../records'
import { workingCanvas } from '../families'
import { pictureEndFrame } from './picture-end'
import { placeAudio } from './place-audio'

const TAG = 'quobrix-sfx'

/** Makes a sound accent on this device, and places it where it is wanted. */
export async function generateSfx(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { kind, atFrames, on, target, volumeDb, expectedRevision, ...settings } = call.args as GenerateSfxArgs
  const frames = soundPlacementFrames({ atFrames, on }, call.scope.compositionId)
  const { channels, sampleRate, settings: used } = renderSoundEffect({ kind, ...settings })
  const { label, role } = SFX_KINDS[kind]
  const { seed, durationSeconds, pitch, brightness, intensity } = used
  const imported = await context.importAsset(soundFile(`${kind}-${seed}`, channels, sampleRate), {
    provider: SOUND_MAKER_PROVIDER,
    title: label,
    sourceId: [TAG, kind, seed, durationSeconds, pitch, brightness, intensity].join(':'),
  })
  const { asset } = imported.data as { asset: { assetId: string } }
  if (!frames) {
    const summary = `Made “${label}” and added it to Assets. Place it with place_audio.`
    return {
      summary: `Make a sound: ${label}`,
      details: ['Made on this device; the sound is yours. No timeline placement.'],
      commit: () => ({ summary, data: { asset } }),
    }
  }
  const clips = frames.map((atFrame) => ({ assetId: asset.assetId, atFrame, role, volumeDb }))
  const plan = await placeAudio({ ...call, args: { expectedRevision, target, clips } }, context)
  return {
    ...plan,
    commit() {
      const result = plan.commit()
      return { ...result, data: { ...(result.data as object), asset } }
    },
  }
}

/** None when the sound is only made. */
function soundPlacementFrames(
  { atFrames, on }: Pick<GenerateSfxArgs, 'atFrames' | 'on'>,
  compositionId: string | null,
): number[] | undefined {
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

/** The markers of bars have a name. */
function markedFrames(on: 'beats' | 'bars', compositionId: string | null): number[] {
  const canvas = workingCanvas(compositionId)
  const frames = musicMarkerFrames(pictureEndFrame(canvas) ?? canvas.maxFrame)
  if (on === 'beats') return frames
  const bars = new Set(
    MarkersStore.getState().markers.flatMap(({ frame, label }) => (label?.startsWith('Bar ') ? frame : [])),
  )
  return frames.filter((frame) => bars.has(frame))
}
