/*
 * Holds the state of the scene browser and brings older descriptions up to date while it is shown.
 * `followSceneIndexing` watches the mode and the library and starts a numbered run whenever
 * something relevant changes; a newer number makes the older run stop at its next check. A run
 * first hydrates what is stored, and in semantic mode then embeds what is still lacking, one
 * medium at a time, reporting to `SceneIndexStore`. The palettes hydrated captions carry are
 * clustered separately, straight from the library, and a found description can be opened in the
 * source monitor.
 */
import { createLogger } from '@/base/logger'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import { createStore } from '@/base/store'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { PaletteColor } from '@/storage/library/scene-search'
import { isLocalModelReady, probeLocalModels } from '../models/setup'
import {
  embedCaptionTexts,
  embedCaptionThumbnails,
  hydrateCaptionVectors,
  isBeingAnalyzed,
  mediaLackingVectors,
} from './caption-vectors'
import { clusterPalette, type PaletteCluster } from './palette-clusters'

interface SceneBrowserState {
  isOpen: boolean
  /** `semantic` gives the descriptions that lack vectors theirs. */
  captionSearchMode: 'keyword' | 'semantic'
  /** The medium that is searched; null for all. */
  scope: string | null
  toggleBrowser(): void
  setCaptionSearchMode(mode: SceneBrowserState['captionSearchMode']): void
}

export interface SemanticIndexProgress {
  /** Media that are done, of all that there are to do. */
  indexing: number
  indexTotal: number
  loadingModel: boolean
  /** Milliseconds since the epoch. */
  lastCompletedAt: number | null
}

/**
 * Also the base that other progress values are spread from, so fields they do not name go back to
 * zero, false or null.
 */
const IDLE: SemanticIndexProgress = { indexing: 0, indexTotal: 0, loadingModel: false, lastCompletedAt: null }
const USUAL_FPS = 30
const EMBEDDERS = {
  text: { model: 'minilm', embed: embedCaptionTexts },
  image: { model: 'clip', embed: embedCaptionThumbnails },
} as const
/** What is marked from a description on. */
const MARKED_SECONDS = 3

const log = createLogger('SceneBrowser')

export const SceneBrowserStore = createStore<SceneBrowserState>((set, get) => ({
  isOpen: false,
  captionSearchMode: 'keyword',
  scope: null,
  toggleBrowser: () => set({ isOpen: !get().isOpen }),
  setCaptionSearchMode: (captionSearchMode) => set({ captionSearchMode }),
}))

export const SceneIndexStore = createStore<{ progress: SemanticIndexProgress }>(() => ({ progress: IDLE }))

/**
 * The number of the newest run. Raising it is the only way a run is told to stop.
 */
let lastRun = 0

/** While the browser is shown: older descriptions get what a search by meaning needs. Answers the end. */
export function followSceneIndexing(): () => void {
  // Sums up what calls for a new run in one string, such as `semantic,m1,m2`. A new thumbnail path
  // leaves it unchanged, so it does not restart the indexing.
  const watched = () => {
    const { mediaItems, taggingMediaIds } = MediaLibraryStore.getState()
    const described = mediaItems.filter(({ aiCaptions }) => aiCaptions?.length).map(({ id }) => id)
    return [SceneBrowserStore.getState().captionSearchMode, ...described, ...taggingMediaIds].join()
  }
  // The summary contains at least the mode, so the first look differs from this and starts a run.
  let seen = ''
  const look = () => {
    const now = watched()
    if (now === seen) return
    seen = now
    void indexDescriptions(++lastRun)
  }
  const ends = [SceneBrowserStore.subscribe(look), MediaLibraryStore.subscribe(look)]
  look()
  // The number is raised before the progress is reset, so a run still waiting finds itself
  // outdated and does not write over the idle state.
  return () => {
    for (const end of ends) end()
    lastRun++
    showProgress(IDLE)
  }
}

/** Media change with each thumbnail, their palettes hardly ever. */
let lastClusters: {
  palettes: readonly (readonly PaletteColor[])[]
  count: number
  clusters: PaletteCluster[]
} = { palettes: [], count: 0, clusters: [] }

/** The colours that fill the described frames, the heaviest first. */
export function mediaPaletteClusters(mediaId: string | undefined, count: number): PaletteCluster[] {
  const { mediaItems } = MediaLibraryStore.getState()
  const palettes = mediaItems
    .filter(({ id }) => mediaId === undefined || id === mediaId)
    .flatMap(({ aiCaptions = [] }) => aiCaptions.flatMap(({ palette }) => (palette ? [palette] : [])))
  // Palettes are compared by reference, which holds because recording a thumbnail copies the
  // caption but not its palette. Only the last answer is kept, for one choice of media and one
  // count.
  const isSame =
    lastClusters.count === count &&
    lastClusters.palettes.length === palettes.length &&
    lastClusters.palettes.every((palette, at) => palette === palettes[at])
  if (!isSame) {
    // Equal weights are ordered from dark to light and then by `a`, so the order does not hang on
    // how the clusters came about.
    const clusters = clusterPalette(palettes.flat(), count).sort(
      (one, other) => other.weight - one.weight || one.l - other.l || one.a - other.a,
    )
    lastClusters = { palettes, count, clusters }
  }
  return lastClusters.clusters
}

/** Shows the medium beside the timeline, with the described moment marked. */
export function openCaptionInSourceMonitor(mediaId: string, timeSec: number): void {
  const media = getMediaMetadataById(mediaId)
  if (!media) return
  // A rate of 0 falls back as well, as frames could not be counted with it.
  const fps = media.fps || USUAL_FPS
  const frames = lengthInFrames(media.duration, fps)
  // Keeps the mark inside the medium. At 30 fps, second 12 of a 10 second clip is frame 360 and
  // becomes 299, the last one; the out point is then 300, not 389. With no frames at all it is 0.
  const inPoint = Math.max(0, Math.min(secondsToFrames(timeSec, fps), frames - 1))
  const outPoint = Math.min(frames, inPoint + lengthInFrames(MARKED_SECONDS, fps))
  const monitor = SourceMonitorStore.getState()
  monitor.playerMethods?.pause()
  monitor.setMediaId(mediaId)
  // Marks from an earlier use go before the new ones are set.
  monitor.clearInOutPoints()
  monitor.setInPoint(inPoint)
  monitor.setOutPoint(outPoint)
  monitor.setPendingSeekFrame(inPoint)
}

async function indexDescriptions(run: number): Promise<void> {
  // Asked after the waits below, because another run may have started during them.
  const isCurrent = () => run === lastRun
  showProgress(IDLE)
  // Media under analysis are left out. When one is finished, the watched summary changes and a new
  // run takes it in.
  const described = MediaLibraryStore.getState().mediaItems.filter(
    ({ id, aiCaptions }) => aiCaptions?.length && !isBeingAnalyzed(id),
  )
  // The colours of the descriptions are wanted in both modes.
  await Promise.all(described.map(({ id }) => hydrateCaptionVectors(id)))
  if (!isCurrent()) return
  // A search that ran meanwhile may find more now.
  showProgress({ ...IDLE, lastCompletedAt: Date.now() })
  if (SceneBrowserStore.getState().captionSearchMode !== 'semantic') return
  // Looks at the sets at the time of the call, so it has to come after the hydration that fills
  // them.
  const lacking = (kind: keyof typeof mediaLackingVectors) =>
    described.filter(({ id }) => mediaLackingVectors[kind].has(id))
  if (lacking('text').length + lacking('image').length === 0) return
  await probeLocalModels()
  // A medium that lacks both kinds appears twice: three without text vectors and two without image
  // vectors make five steps. All text steps come first.
  const work = (['text', 'image'] as const)
    .filter((kind) => isLocalModelReady(EMBEDDERS[kind].model))
    .flatMap((kind) => lacking(kind).map((media) => ({ media, kind, embed: EMBEDDERS[kind].embed })))
  if (work.length === 0 || !isCurrent()) return
  // The model counts as loading until the first step is over, as that step includes getting its
  // worker ready.
  const progress = { ...IDLE, indexTotal: work.length, loadingModel: true }
  showProgress(progress)
  for (const [index, { media, embed, kind }] of work.entries()) {
    const { id: mediaId, fileName } = media
    // A failure is logged and the step still counts as done, so one medium does not hold up the
    // rest. It stays marked as lacking for a later run.
    await embed(mediaId).catch((error) =>
      log.warn(`Retroactive ${kind} embedding failed`, { mediaId, fileName, error }),
    )
    // An embedding under way is not cut short; an outdated run ends after it without reporting.
    if (!isCurrent()) return
    const lastCompletedAt = Date.now()
    showProgress({ ...progress, indexing: index + 1, loadingModel: false, lastCompletedAt })
  }
  showProgress({ ...IDLE, lastCompletedAt: Date.now() })
}

function showProgress(progress: SemanticIndexProgress): void {
  SceneIndexStore.setState({ progress })
}
