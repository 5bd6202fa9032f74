/*
 * Captures the open timeline as a value, decides whether it can be drawn, and draws single frames
 * of it. The capture is synchronous and lists the compound clips flat, so later steps needn't
 * follow references between them. Reading and drawing have separate limits: an oversized timeline
 * can still be captured, and is refused once something asks to draw it. The drawing path replaces
 * media ids with addresses, converts the result as for an export, and asks the caller's guard
 * again after slow steps. Whoever opens a renderer has to dispose it.
 */
import type { AgentScope } from '@quobrix/agent-core/records'
import type { EditGuard } from '@/base/abort-guard'
import { getTimelineForComposition, type TimelineView } from '@/document/compositions/compositions'
import { patchItem } from '@/document/core/item-patch'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import type { Composition, LiveTimeline, ProjectMetadata, TimelineItem } from '@/document/records'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import { createFrameEvidenceRenderer, prepareEvidenceFonts } from '@/render/frame/frame-evidence'
import { isAnimatedWebp } from '@/render/frame/picture-files'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById } from '@/storage/library/media-lookup'
import { MOVING_PICTURES } from '@/storage/library/media-types'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid, ToolCallError } from '../core/errors'
import { openAssetReadSet } from '../media/asset-read-set'
import type { AssetReadSet, ReviewTimeline } from '../records'
import { openReviewTimeline } from './open-view'

/** The open timeline as it stands: later edits replace its records, and so don't reach it. */
export interface VisualReadSnapshot
  extends LiveTimeline,
    Omit<ProjectMetadata, 'loudness' | 'colorBlending' | 'textParentScale'>,
    Partial<Pick<ProjectMetadata, 'colorBlending' | 'textParentScale'>> {
  markers: TimelineView['markers']
  projectScene3d: TimelineView['projectScene3d']
  startFrame: TimelineView['startFrame']
  /** All that it plays, each once. */
  nested: Composition[]
  /**
   * Exclusive end: valid frames run from 0 to `durationFrames - 1`.
   */
  durationFrames: number
}

export interface SnapshotRenderer {
  /** One sentence for each font that is missing. */
  warnings: string[]
  /** The next frame is drawn on the same canvas. */
  frame(timelineFrame: number): Promise<OffscreenCanvas>
  dispose(): void
}

/**
 * Counts the timeline's own layers and those of its nested compositions together.
 */
const MAX_ITEMS = 2000
/**
 * Bounds the recursion through compound clips, even where no clip repeats.
 */
const MAX_DEPTH = 64
/**
 * Counts distinct media ids, not layers: 100 layers of one photo need one asset.
 */
const MAX_ASSETS = 40

/** Refuses a frame that the timeline doesn't have. */
export function visualReadSnapshot(
  frames: readonly number[],
  modify: (view: ReviewTimeline) => ReviewTimeline = (view) => view,
): VisualReadSnapshot {
  // Canvas settings and length come from the open timeline itself. `modify` can change the layers,
  // tracks, keyframes, transitions and compositions, but a size or fps that it returns is not
  // used.
  const open = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const { width, height, fps, markers, colorBlending, textParentScale, colorSpace, scene3d } = open
  const durationFrames = activeTimelineEnd()
  // With an end of 0 every frame is refused, while an empty list of frames passes and just
  // captures the timeline.
  if (frames.some((frame) => frame < 0 || frame >= durationFrames)) {
    refuseInvalid('Use a frame before the active timeline/composition end. The end is exclusive.')
  }
  // `isFinite` also turns away NaN and values that aren't numbers, which a plain `> 0` would not
  // do for Infinity.
  if (![width, height, fps].every((value) => Number.isFinite(value) && value > 0)) {
    refuseInvalid('The active canvas or FPS is invalid.')
  }
  const { items, tracks, keyframes, transitions, compositionById } = modify(openReviewTimeline())
  // Collected after `modify`, so compound clips that it adds or removes are taken into account.
  const nested = collectNested(items, compositionById)
  return {
    tracks,
    items,
    transitions,
    keyframes,
    markers,
    nested,
    width,
    height,
    fps,
    backgroundColor: open.backgroundColor ?? '#000000',
    colorBlending,
    textParentScale,
    colorSpace,
    scene3d,
    projectScene3d: open.projectScene3d,
    motionBlur: open.motionBlur,
    startFrame: open.startFrame,
    durationFrames,
  }
}

/** The media of all layers that show a file, nested ones included. */
export function renderedSourceIds(snapshot: VisualReadSnapshot): string[] {
  // One level of flattening is enough because `nested` already holds compositions of every depth.
  // The set keeps the order of first appearance, the timeline's own layers first. A source layer
  // without a media id refuses the whole read instead of being skipped.
  const ids = new Set(
    [snapshot, ...snapshot.nested]
      .flatMap(({ items }) => items)
      .filter(showsSource)
      .map(
        ({ mediaId }) =>
          mediaId ??
          refuseInvalid(
            'Every rendered source must belong to this project library. Import or relink standalone media first.',
          ),
      ),
  )
  return [...ids]
}

/** Why the snapshot can be read, but not drawn. */
export function tooLargeToDraw(snapshot: VisualReadSnapshot): string | undefined {
  const { items, nested } = snapshot
  if (items.length > MAX_ITEMS) {
    return 'This timeline is too large for one visual inspection. Open a smaller sequence.'
  }
  // A composition counts once however often it is placed. For example, 1500 own layers and one
  // composition of 600 make 2100, which is refused.
  const nestedCount = nested.reduce((count, composition) => count + composition.items.length, 0)
  if (items.length + nestedCount > MAX_ITEMS) return 'Too many nested items for a visual read.'
  // This can throw instead of returning a reason, since collecting the ids refuses sources outside
  // the library.
  if (renderedSourceIds(snapshot).length <= MAX_ASSETS) return undefined
  return 'This visual read requires too many source assets. Open a smaller sequence.'
}

/** Holds every medium that the snapshot shows; its check fails once one of them changes. */
export function openSnapshotMedia(
  scope: Pick<AgentScope, 'projectId'>,
  snapshot: VisualReadSnapshot,
  signal: AbortSignal,
): AssetReadSet {
  const ids = renderedSourceIds(snapshot)
  // A timeline of shapes or texts alone has no assets to watch, so the set below reacts to
  // cancellation only.
  if (ids.length > 0) return openAssetReadSet(scope, ids, signal)
  return {
    assets: [],
    signal,
    dispose() {},
    assertCurrent() {
      if (signal.aborted) throw new ToolCallError('cancelled', 'The source read was stopped.')
    },
  }
}

/** Refuses what a still would not show faithfully. */
export async function checkRenderable(
  snapshot: VisualReadSnapshot,
  assets: readonly MediaMetadata[],
): Promise<void> {
  // The size check comes first because it needs no file access; the next step may read a file for
  // each WebP.
  checkDrawable(snapshot)
  if ((await Promise.all(assets.map(isMovingPicture))).includes(true)) {
    refuseInvalid('Animated GIF/WebP evidence is not supported yet; no poster substitute is shared.')
  }
  // Concerns nested compositions only; transitions on the snapshot's own timeline pass. The
  // default covers compositions that carry no `transitions` field.
  if (snapshot.nested.some(({ transitions = [] }) => transitions.length > 0)) {
    refuseInvalid(
      'A nested sequence contains transitions that this still-image renderer cannot verify. Open that sequence before capturing it.',
    )
  }
  // Read after the files were looked at, so that a source marked as broken in the meantime is
  // refused too.
  const { brokenMediaIds } = MediaLibraryStore.getState()
  if (assets.some(({ id }) => brokenMediaIds.includes(id))) {
    refuseInvalid('Relink missing timeline sources before visual inspection.')
  }
}

async function isMovingPicture({ id, mimeType }: MediaMetadata): Promise<boolean> {
  // For other types the MIME type decides. WebP uses one type for still and animated pictures, so
  // its bytes have to be examined.
  if (mimeType !== 'image/webp') return MOVING_PICTURES.has(mimeType)
  // What can't be read is refused as missing.
  const file = await getMediaFileById(id).catch(() => null)
  return file !== null && isAnimatedWebp(file)
}

/** Draws the snapshot as an export would, whatever the preview shows. */
export async function openSnapshotRenderer(
  snapshot: VisualReadSnapshot,
  longEdge: number | undefined,
  { signal, assertCurrent }: EditGuard,
): Promise<SnapshotRenderer> {
  // Repeated here because a renderer can be opened without `checkRenderable`, as
  // `drawSnapshotStill` does.
  checkDrawable(snapshot)
  const { nested, durationFrames, ...timeline } = await resolveRenderedSources(snapshot, assertCurrent)
  // The duration is set after the spread so that it overrides the converted one. The document then
  // ends where the snapshot's frames were checked against.
  const document = {
    ...convertTimelineToComposition({ ...timeline, compositions: nested }),
    durationInFrames: durationFrames,
  }
  const { compositionById } = document
  const warnings = await prepareEvidenceFonts(document, compositionById, signal)
  // Loading fonts takes time; checking now stops an outdated snapshot before a renderer exists
  // that would need disposal.
  assertCurrent()
  const renderer = await createFrameEvidenceRenderer(document, compositionById, { longEdge }, signal)
  return {
    warnings,
    async frame(timelineFrame) {
      const canvas = await renderer.frame(timelineFrame)
      // Checked after drawing, so a frame whose sources changed during the draw is withheld.
      assertCurrent()
      return canvas
    },
    dispose: renderer.dispose,
  }
}

/** One frame with its longer side at most `longEdge` px. */
export async function drawSnapshotStill(
  snapshot: VisualReadSnapshot,
  frame: number,
  longEdge: number,
  signal: AbortSignal,
): Promise<OffscreenCanvas> {
  // Follows cancellation alone: this guard does not notice edits or changed media.
  const guard = { signal, assertCurrent: () => signal.throwIfAborted() }
  const renderer = await openSnapshotRenderer(snapshot, longEdge, guard)
  try {
    // The `await` matters: without it `finally` would dispose the renderer while the frame is
    // still being drawn.
    return await renderer.frame(frame)
  } finally {
    renderer.dispose()
  }
}

/** Refuses what is too large to draw. */
export function checkDrawable(snapshot: VisualReadSnapshot): void {
  // Turns the reason into a thrown refusal, for callers that can't go on without drawing.
  const refusal = tooLargeToDraw(snapshot)
  if (refusal) refuseInvalid(refusal)
}

/** With addresses that the renderer can read. */
async function resolveRenderedSources(
  snapshot: VisualReadSnapshot,
  assertCurrent: () => void,
): Promise<VisualReadSnapshot> {
  const addresses = new Map<string, string>()
  // Addresses are resolved one after another, with the guard asked after each, so a cancelled read
  // stops before the next lookup.
  for (const mediaId of renderedSourceIds(snapshot)) {
    const address = await resolveMediaUrl(mediaId)
    assertCurrent()
    addresses.set(
      mediaId,
      address ??
        refuseInvalid('A rendered source could not be resolved. No blank substitute image was shared.'),
    )
  }
  // The lookup finds an address for every source layer: those without a media id, or without an
  // address, were refused above.
  const withSource = (item: TimelineItem): TimelineItem =>
    showsSource(item) ? patchItem(item, { src: addresses.get(item.mediaId ?? '') }) : item
  return {
    ...snapshot,
    items: snapshot.items.map(withSource),
    nested: snapshot.nested.map((composition) => ({
      ...composition,
      items: composition.items.map(withSource),
    })),
  }
}

function collectNested(
  items: readonly TimelineItem[],
  compositionById: ReadonlyMap<string, Composition>,
): Composition[] {
  // Insertion order gives the result its order: each composition stands before those first found
  // inside it.
  const collected = new Map<string, Composition>()
  // `open` is the path of compositions that lead to these layers. Each branch gets its own copy,
  // so siblings that use the same composition aren't mistaken for a loop.
  const walk = (layers: readonly TimelineItem[], open: readonly string[]) => {
    for (const { type, compositionId } of layers) {
      if (type !== 'composition') continue
      // Has to come before the `collected` test: in a → b → a, `a` is already collected, and
      // skipping it there would hide the loop. Chains deeper than 64 compositions are refused with
      // the same message.
      if (open.includes(compositionId) || open.length >= MAX_DEPTH) {
        refuseInvalid('A compound clip refers back to itself; this visual read is refused.')
      }
      // Its layers were walked at the first encounter, so shared compositions cost one walk.
      if (collected.has(compositionId)) continue
      const composition =
        compositionById.get(compositionId) ??
        refuseInvalid('A referenced composition is unavailable; no blank substitute will be returned.')
      collected.set(compositionId, composition)
      walk(composition.items, [...open, compositionId])
    }
  }
  walk(items, [])
  return [...collected.values()]
}

/**
 * Decides which layers count towards the asset limit, are held as media and get an address; a
 * `mediaId` on another type is ignored by all three.
 */
function showsSource({ type }: TimelineItem): boolean {
  return type === 'video' || type === 'image' || type === 'lottie'
}
