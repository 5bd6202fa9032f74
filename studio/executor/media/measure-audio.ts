import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { MeasureAudioArgs } from '@quobrix/agent-core/tools/audio'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { copySamples, decodedMediaAudio } from '@/audio/decode/decoded-media'
import { runMusicWorkerRequest } from '@/audio/music/music'
import { refuseInvalid } from '../core/errors'
import type { HandlerContext, ToolResult } from '../records'
import { checkSoundAsset, openAssetReadSet } from './asset-read-set'

/** How loud an asset is, and where it has sound. */
export async function measureAudio(
  { args, scope }: CapabilityCall,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  const { assetId, sourceRange, silenceDb, minSilenceSeconds } = args as MeasureAudioArgs
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const { fileName } = sources.assets[0]!
    checkSoundAsset(sources.assets[0]!)
    const sound = await decodedMediaAudio(assetId, sources.signal).catch((error) => {
      sources.assertCurrent()
      throw error
    })
    sources.assertCurrent()
    if (!sound) return refuseInvalid(`${outsideText(fileName)} has no sound that can be decoded.`)
    const { sampleRate, duration } = sound
    const start = sourceRange?.startSeconds ?? 0
    const end = Math.min(duration, sourceRange?.endSeconds ?? duration)
    if (start >= end) return refuseInvalid('Choose a source range inside the recording.')
    const channels = await copySamples(sound, Math.floor(start * sampleRate), Math.ceil(end * sampleRate))
    const options = { offsetSeconds: start, silenceDb, minSilenceSeconds }
    const measures = await runMusicWorkerRequest(
      { type: 'summarise', channels, sampleRate, options },
      sources.signal,
    )
    sources.assertCurrent()
    const { peakDb, loudnessLufs, soundStartSeconds, soundEndSeconds, silences } = measures
    const levels = [
      ...(peakDb === null ? [] : [`peak ${peakDb} dBFS`]),
      ...(loudnessLufs === null ? [] : [`${loudnessLufs.toFixed(1)} LUFS`]),
    ]
    return {
      summary:
        soundStartSeconds === null
          ? `${outsideText(fileName)} has nothing above ${silenceDb} dBFS from ${start} to ${end.toFixed(2)} s.`
          : `${outsideText(fileName)}: ${levels.join(', ')}. Sound from ${soundStartSeconds} to ${soundEndSeconds} s, ${silences.length} ${silences.length === 1 ? 'pause' : 'pauses'}.`,
      data: { assetId, ...measures },
    }
  } finally {
    sources.dispose()
  }
}
