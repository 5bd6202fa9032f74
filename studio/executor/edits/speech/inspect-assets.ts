/*
 * Reports the recorded metadata of library assets together with their placements on the open
 * timeline. It reads stored values and decodes no media. The assets come from a read set that is
 * checked before use and disposed of at the end, even when the result is refused as too large.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { MediaMetadata } from '@/storage/records'
import { openAssetReadSet } from '../../media/asset-read-set'
import { summarizeModelFacts } from '../../media/model-facts'
import type { HandlerContext, ToolResult } from '../../records'
import { checkResultSize } from './read-transcript'

/**
 * Bounds the list, not the count: an asset placed 70 times lists 50 placements with a
 * `placementCount` of 70.
 */
const MOST_PLACEMENTS = 50

/** What the library knows of assets, and where the open timeline plays them. */
export async function inspectAssets(
  { args, scope }: ToolCall<'inspect_assets'>,
  { revision, signal }: HandlerContext,
): Promise<ToolResult> {
  const sources = openAssetReadSet(scope, args.assetIds, signal)
  try {
    // Nothing is awaited after this check, so assets and timeline are read at one and the same
    // moment.
    sources.assertCurrent()
    const data = {
      revision,
      timelineFps: useTimelineStore.getState().fps,
      assets: sources.assets.map(summarizeAsset),
      note: 'Recorded metadata only; no source decoding or new analysis. Placements are from the active timeline only.',
    }
    return {
      summary: `Inspected ${data.assets.length} source assets from this project.`,
      data: checkResultSize(data, 'This asset inspection exceeds the result limit. Request fewer assets.'),
    }
  } finally {
    sources.dispose()
  }
}

function summarizeAsset(media: MediaMetadata) {
  const { id, fileName, mimeType, fileSize, duration, fps, width, height, codec, audioCodec, tags } = media
  const placed = ItemsStore.getState().items.filter(({ mediaId }) => mediaId === id)
  // Optional facts are left out when absent. Sound is inferred from an audio MIME type or a
  // recorded audio codec, so a video without a recorded codec reports `hasSound: false`.
  return {
    assetId: id,
    fileName,
    mimeType,
    fileSize,
    durationSeconds: duration,
    fps,
    width,
    height,
    codec,
    ...(audioCodec && { audioCodec }),
    hasSound: mimeType.startsWith('audio/') || audioCodec !== undefined,
    tags,
    ...(media.attribution && { attribution: media.attribution }),
    ...(media.model && { model: summarizeModelFacts(media.model) }),
    placements: placed.slice(0, MOST_PLACEMENTS).map((item) => ({
      itemId: item.id,
      trackId: item.trackId,
      fromFrame: item.from,
      durationFrames: item.durationInFrames,
    })),
    placementCount: placed.length,
  }
}
