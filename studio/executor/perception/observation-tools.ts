/*
 * Answers two questions of the agent from what is already saved about its media: what is known of
 * one asset, and where in the library something can be found. Both open a read set for the assets,
 * build the observation index of each, check that the set is still current, and dispose of it at
 * the end whatever happens. Reading goes page by page under a version; searching ranks by words
 * and, where query vectors and current descriptions exist, by meaning too, and keeps the best
 * matches over all assets.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { firstOf } from '@/base/known-entries'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import {
  mergeMatches,
  rankKeywordMatches,
  rankSemanticMatches,
  type SceneSearchEntry,
  type SemanticMatch,
} from '@/storage/library/scene-search'
import type { MediaMetadata, VisualCaptions } from '@/storage/records'
import { getCaptionEmbeddings, getCaptionImageEmbeddings } from '@/storage/workspace/visual-captions'
import { refuseInvalid, ToolCallError } from '../core/errors'
import { executorPorts, type QueryVectors } from '../core/ports'
import { openAssetReadSet } from '../media/asset-read-set'
import type { HandlerContext, ToolResult } from '../records'
import { pageOf } from './list-page'
import {
  buildObservationIndex,
  OBSERVATION_NOTE,
  type Observation,
  type ObservationIndex,
} from './media-observations'

type Match = Observation & Pick<SemanticMatch, 'score' | 'signals'> & { name: string }

/**
 * Applies only when the caller names no assets; the coverage then tells that the list was cut.
 */
const MOST_ASSETS = 256
/**
 * Limits the ids that are listed, not the counts beside them.
 */
const MOST_MISSING_IDS = 20
/**
 * Saved vectors of another length than these two are not loaded, since they could not be compared
 * with those of the query.
 */
const TEXT_DIMENSION = 384
const IMAGE_DIMENSION = 512
const WORDS_ALONE =
  'Only words were compared: the models that find footage by its meaning and look are not ready on this device.'

/** What is known of one asset, page by page. */
export async function readMediaObservations(
  { args: { assetId, kind, offset, limit, expectedVersion }, scope }: ToolCall<'read_media_observations'>,
  { revision, signal }: HandlerContext,
): Promise<ToolResult> {
  // A later page makes sense only against the list that the first one came from, so an offset
  // without a version is refused.
  if (offset > 0 && !expectedVersion) {
    refuseInvalid('Read the first page, then include its expectedVersion for subsequent pages.')
  }
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const asset = firstOf(sources.assets)
    const { entries, version, coverage, sourceHash } = await buildObservationIndex(asset, sources.signal)
    // Checked after the wait, as the assets may have changed while the index was built.
    sources.assertCurrent()
    // Entries may have moved since the first page, and the same offset could then skip or repeat
    // some.
    if (expectedVersion && expectedVersion !== version) {
      throw new ToolCallError('stale', 'These observations changed. Read again from the first page.')
    }
    // Filtered before paging, so total and nextOffset count only entries of the wanted kind.
    const { page, total, nextOffset } = pageOf(
      entries.filter((entry) => kind === 'all' || entry.kind === kind),
      { offset, limit },
    )
    return {
      summary: `Read ${page.length} of ${total} existing observations.`,
      data: {
        revision,
        assetId,
        name: asset.fileName,
        sourceHash,
        version,
        coverage,
        entries: page,
        total,
        nextOffset,
        note: OBSERVATION_NOTE,
      },
    }
  } finally {
    sources.dispose()
  }
}

/** Finds moments of the library by words and, where there are vectors, by meaning. */
export async function searchMediaObservations(
  { args: { query, assetIds, kind, mode, limit }, scope }: ToolCall<'search_media_observations'>,
  { revision, signal }: HandlerContext,
): Promise<ToolResult> {
  const library = MediaLibraryStore.getState().mediaItems
  const searched = assetIds ?? library.slice(0, MOST_ASSETS).map(({ id }) => id)
  const sources = openAssetReadSet(scope, searched, signal)
  try {
    // Without query vectors the search goes on by words alone, and the mode in the answer says so.
    const vectors = await executorPorts.queryEmbeddings(mode, query, sources.signal).catch(() => null)
    sources.assertCurrent()
    const unseen: string[] = []
    const unheard: string[] = []
    let matches: Match[] = []
    for (const asset of sources.assets) {
      // One damaged record must not end the search of the others.
      const index = await buildObservationIndex(asset, sources.signal).catch(() => null)
      // The catch above turns any failure into null, so a change of the assets has to be looked
      // for separately before null is read as a damaged record.
      sources.assertCurrent()
      if (!index) {
        unseen.push(asset.id)
        unheard.push(asset.id)
        continue
      }
      // Outdated descriptions count as unseen, but a partial transcript does not count as unheard.
      if (index.coverage.visual.state !== 'sampled') unseen.push(asset.id)
      if (index.coverage.speech.state === 'missing') unheard.push(asset.id)
      const found = await searchAsset(asset, index, { query, kind, vectors }, sources.signal)
      // Cutting after each asset keeps no more than the limit in memory. Nothing is lost by it: a
      // match beaten by that many others cannot come back later.
      matches = [...matches, ...found].sort(compareMatches).slice(0, limit)
    }
    return {
      summary: `Found ${matches.length} matches in existing observations across ${sources.assets.length} assets.`,
      data: {
        revision,
        matches,
        mode: vectors ? 'keyword-and-semantic' : 'keyword',
        coverage: {
          assetsSearched: sources.assets.length,
          inventoryTruncated: !assetIds && library.length > MOST_ASSETS,
          assetsWithoutCurrentVisualAnalysis: unseen.length,
          assetsWithoutTranscripts: unheard.length,
          missingVisualAssetIds: unseen.slice(0, MOST_MISSING_IDS),
          missingTranscriptAssetIds: unheard.slice(0, MOST_MISSING_IDS),
        },
        note: `${OBSERVATION_NOTE} Scores are ranking signals, not confidence.${
          mode === 'auto' && !vectors ? ` ${WORDS_ALONE}` : ''
        }`,
      },
    }
  } finally {
    sources.dispose()
  }
}

/**
 * Ranks the entries of one asset and returns those that matched, in the order of the candidates.
 * Sorting by score is left to the caller, who has to compare across assets anyway.
 */
async function searchAsset(
  asset: MediaMetadata,
  index: ObservationIndex,
  { query, kind, vectors }: { query: string; kind: string; vectors: QueryVectors | null },
  signal: AbortSignal,
): Promise<Match[]> {
  // The file name joins only when all kinds are wanted, as it is neither seen nor heard.
  const candidates = [
    ...index.entries.filter((entry) => kind === 'all' || entry.kind === kind),
    ...(kind === 'all' ? [fileNameObservation(asset)] : []),
  ]
  const documents = candidates.map(
    ({ id, startSeconds, text }): SceneSearchEntry => ({
      id,
      mediaId: asset.id,
      mediaFileName: asset.fileName,
      timeSec: startSeconds ?? 0,
      text,
    }),
  )
  // The name counts once, for the file itself.
  const nameless = documents.map((document) => ({ ...document, mediaFileName: '' }))
  // A score of 0 means that no word matched, so such entries must not reach the merge.
  const byWords = rankKeywordMatches(query, nameless).filter(({ score }) => score > 0)
  // Vectors belong to descriptions, so without current ones there is nothing to compare.
  const byMeaning =
    vectors && index.captions
      ? await searchByMeaning(asset.id, documents, index.captions.data, query, vectors)
      : []
  signal.throwIfAborted()
  const ranked = new Map(mergeMatches(byWords, byMeaning).map((match) => [match.id, match]))
  const { sourceHash, version } = index
  return candidates.flatMap((candidate) => {
    const match = ranked.get(candidate.id)
    if (!match) return []
    const { score, signals } = match
    // The version goes along with each match, so the agent can pass it as expectedVersion when it
    // reads that asset from any offset.
    return [{ ...candidate, name: asset.fileName, score, signals, sourceHash, version }]
  })
}

async function searchByMeaning(
  mediaId: string,
  documents: readonly SceneSearchEntry[],
  data: VisualCaptions,
  query: string,
  vectors: QueryVectors,
): Promise<SemanticMatch[]> {
  const { contentHash, sampleIntervalSec, embeddingDim, imageEmbeddingDim } = data
  const count = data.captions.length
  // Sent with both requests so that the vectors are asked for by the content and sampling of these
  // descriptions.
  const identity = { ...(contentHash && { contentHash }), sampleIntervalSec }
  const [texts, images] = await Promise.all([
    embeddingDim === TEXT_DIMENSION ? getCaptionEmbeddings(mediaId, TEXT_DIMENSION, count, identity) : null,
    imageEmbeddingDim === IMAGE_DIMENSION
      ? getCaptionImageEmbeddings(mediaId, IMAGE_DIMENSION, count, identity)
      : null,
  ])
  // Rows come in the order of the saved descriptions, so the position gives back the id made when
  // the index was built. Speech and file names find no row here.
  const byId = <Row>(rows: readonly Row[] | null) =>
    new Map((rows ?? []).map((row, index) => [`${mediaId}:visual:${index}`, row]))
  return rankSemanticMatches(vectors.text, documents, byId(texts), {
    query,
    queryImageEmbedding: vectors.image,
    imageEmbeddings: byId(images),
    palettes: byId(data.captions.map(({ palette = [] }) => palette)),
  })
}

function fileNameObservation({ id, fileName }: MediaMetadata): Observation {
  return {
    id: `${id}:filename`,
    assetId: id,
    kind: 'filename',
    text: fileName,
    startSeconds: null,
    endSeconds: null,
    model: null,
    evidence: null,
  }
}

/**
 * Best score first; equal scores go by asset and then by time, so the order does not hang on which
 * asset was read first. A file name counts as second 0.
 */
function compareMatches(one: Match, other: Match): number {
  return (
    other.score - one.score ||
    one.assetId.localeCompare(other.assetId) ||
    (one.startSeconds ?? 0) - (other.startSeconds ?? 0)
  )
}
