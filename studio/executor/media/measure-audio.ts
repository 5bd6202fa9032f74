/*
 * Measures the sound of one asset, or of a range in it, and words the result as a summary beside
 * the raw measures. The read set is held for the whole measurement, checked after it and disposed
 * on every way out.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { summarizeMediaSound } from '@/audio/analysis/heard-sound'
import { firstOf } from '@/base/known-entries'
import { refuseInvalid } from '../core/errors'
import type { HandlerContext, ToolResult } from '../records'
import { checkSoundAsset, openAssetReadSet } from './asset-read-set'

/**
 * An infinite end stands for the end of the recording, whose length is not known yet.
 */
const WHOLE = { startSeconds: 0, endSeconds: Number.POSITIVE_INFINITY }

/** How loud an asset is, and where it has sound. */
export async function measureAudio(
  { args: { assetId, sourceRange, silenceDb, minSilenceSeconds }, scope }: ToolCall<'measure_audio'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const asset = firstOf(sources.assets)
    const { fileName } = asset
    checkSoundAsset(asset)
    const { startSeconds: start, endSeconds } = sourceRange ?? WHOLE
    const options = { silenceDb, minSilenceSeconds }
    const measures = await summarizeMediaSound(
      assetId,
      { startSeconds: start, endSeconds },
      options,
      sources.signal,
    ).catch((error) => {
      // If the sources are no longer current, that error comes before the decoding error, which
      // may only follow from it.
      sources.assertCurrent()
      throw error
    })
    sources.assertCurrent()
    // Without measures, a start above 0 is blamed on the range, and a start at 0 on the file.
    if (!measures) {
      return refuseInvalid(
        start > 0
          ? 'Choose a source range inside the recording.'
          : `${outsideText(fileName)} has no sound that can be decoded.`,
      )
    }
    // Taken from what was measured, as the requested end may be infinite or too late: from 5 s
    // with 12.5 s measured, it is 17.5.
    const end = start + measures.durationSeconds
    const { peakDb, loudnessLufs, soundStartSeconds, soundEndSeconds, silences } = measures
    // A level that is null is left out of the sentence.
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
