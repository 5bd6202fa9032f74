/*
 * Gathers the text already known about the assets in focus, as a short answer that points to the
 * tools with more. `pickTarget` settles which assets are meant, then `summarizeAssets` opens them
 * as one read set and reads their observations in turn. The limits below keep the answer small,
 * and flags in it say where something was cut.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { AgentScope } from '@quobrix/agent-core/records'
import type { TimelineItem } from '@/document/records'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import type { MediaMetadata } from '@/storage/records'
import { openAssetReadSet } from '../media/asset-read-set'
import { buildObservationIndex, compactObservation, type Observation } from './media-observations'

/**
 * The target lists all its ids, but only the first three are summarised; `assetsTruncated` tells
 * the difference.
 */
const MOST_ASSETS = 3
const MOST_VISUAL = 6
const MOST_SPEECH = 3
const MAX_NAME = 300
const MAX_TEXT = 200

const BASIS =
  'Existing source-timed text for the original assets, not the composed canvas or proof of what survives a trimmed placement. Use it for source-content questions without asking to share pixels. Descriptions are fallible sampled points; transcript excerpts are not word-edit evidence.'

/** What is known already of the assets that the person is working with. */
export async function evidenceBasis(
  scope: AgentScope,
  assets: readonly MediaMetadata[],
  selectedClips: readonly TimelineItem[],
  selectedAssetIds: readonly string[],
  signal: AbortSignal,
) {
  const target = pickTarget(assets, selectedClips, selectedAssetIds)
  return {
    target,
    assets: await summarizeAssets(scope, target.assetIds, signal),
    assetsTruncated: target.assetIds.length > MOST_ASSETS,
    basis: BASIS,
    moreEvidence: {
      read: 'read_media_observations',
      search: 'search_media_observations',
      speechTiming: 'read_transcript',
    },
  }
}

async function summarizeAssets(scope: AgentScope, assetIds: readonly string[], signal: AbortSignal) {
  const sources = openAssetReadSet(scope, assetIds.slice(0, MOST_ASSETS), signal)
  try {
    const summaries: object[] = []
    for (const asset of sources.assets) {
      sources.assertCurrent()
      const about = {
        assetId: asset.id,
        name: cutText(asset.fileName, MAX_NAME),
        durationSeconds: asset.duration,
        mimeType: asset.mimeType,
      }
      // A failure becomes null, so one asset without an index is marked unavailable and the others
      // still get theirs. The catch would hide an abort as well, so the read set is checked again
      // right after it.
      const index = await buildObservationIndex(asset, sources.signal).catch(() => null)
      sources.assertCurrent()
      if (!index) {
        summaries.push({ ...about, status: 'unavailable' })
        continue
      }
      const { entries, version, coverage } = index
      const visual = entries.filter(({ kind }) => kind === 'visual')
      const speech = entries.filter(({ kind }) => kind === 'speech')
      summaries.push({
        ...about,
        status: 'available',
        summaryScope: 'source-asset',
        version,
        coverage,
        visualSummary: spreadOver(visual, MOST_VISUAL),
        speechSummary: spreadOver(speech, MOST_SPEECH),
        totalObservations: entries.length,
        summaryTruncated: visual.length > MOST_VISUAL || speech.length > MOST_SPEECH,
      })
    }
    return summaries
  } finally {
    // Runs on a thrown check too, so the read set is released either way.
    sources.dispose()
  }
}

function pickTarget(
  assets: readonly MediaMetadata[],
  selectedClips: readonly TimelineItem[],
  selectedAssetIds: readonly string[],
): { basis: string; assetIds: string[] } {
  const known = new Set(assets.map(({ id }) => id))
  // Drops missing ids and those outside the project; the set removes duplicates and keeps the
  // first order.
  const inProject = (ids: readonly (string | null | undefined)[]) => [
    ...new Set(ids.filter((id): id is string => typeof id === 'string' && known.has(id))),
  ]
  // The order of the keys is the order of preference: the first choice with an id wins, so moving
  // one changes the answer.
  const choices = {
    'selected-clips': inProject(selectedClips.map(({ mediaId }) => mediaId)),
    'source-preview': inProject([SourceMonitorStore.getState().mediaId]),
    'selected-assets': inProject(selectedAssetIds),
    'only-project-asset': assets.length === 1 ? [assets[0]!.id] : [],
  }
  const [basis, assetIds] = Object.entries(choices).find(([, ids]) => ids.length > 0) ?? ['none', []]
  return { basis, assetIds }
}

/** From the beginning to the end. */
function spreadOver(observations: readonly Observation[], most: number) {
  // With no observations the count is 0, and the division below is never reached.
  const count = Math.min(most, observations.length)
  return Array.from({ length: count }, (_, index) => {
    // Takes the middle of equal parts: 12 observations cut to 3 give indexes 2, 6 and 10. When all
    // fit, each is taken once.
    const at = Math.floor(((index + 0.5) * observations.length) / count)
    return compactObservation(observations[at]!, MAX_TEXT)
  })
}
