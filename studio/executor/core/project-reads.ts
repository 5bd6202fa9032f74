/*
 * Answers the agent's questions about the open project from the stores. One read gathers the
 * timeline, selection, library and media evidence into a structured report, or switches to the
 * plan when the call asks for it; the other renders layers as paged text. The first checks after
 * its waits that the run is still current, because the stores can change in between.
 */
import { describePlan } from '@quobrix/agent-core/plan/figures'
import type { AgentScope } from '@quobrix/agent-core/records'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { getCapabilityManifest } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { activeTimelineEnd, contentEndFrame } from '@/document/core/open-timeline'
import { PlanStore } from '@/document/core/plan-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { trackKindOf } from '@/document/core/tracks'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { evidenceBasis } from '../perception/evidence-basis'
import { snapshotBounds } from '../perception/layer-geometry'
import { openReviewTimeline } from '../perception/open-view'
import { timelineSnapshotText } from '../perception/timeline-snapshot'
import type { HandlerContext, ToolResult } from '../records'
import { summarizeClip } from './edit-transaction'
import { refuseInvalid } from './errors'
import { executorPorts } from './ports'

/**
 * Caps the lists of tracks, clips, markers, assets and selected ids, not the counts: 250 clips
 * give 100 entries and a clipCount of 250.
 */
const MAX_LISTED = 100
const MAX_NAME = 300

/** What the agent starts from: the open timeline, what is selected, and the library. */
export async function readProject(
  { args: { plan }, scope }: ToolCall<'read_project'>,
  context: HandlerContext,
): Promise<ToolResult> {
  // A plan request is answered on its own, without the timeline or library.
  if (plan) return readPlan(scope, plan)
  const capabilityManifest = await getCapabilityManifest()
  context.assertCurrent()
  // From here to the evidence nothing is awaited, so timeline, library and selection are read at
  // one moment.
  const { currentProject } = CurrentProjectStore.getState()
  const open = getTimelineForComposition(CompositionNavigationStore.getState().activeCompositionId)
  const { id, name, width, height, fps, backgroundColor, items, tracks, markers, inPoint, outPoint } = open
  const { mediaItems, currentProjectId, isLoading, selectedMediaIds } = MediaLibraryStore.getState()
  // The library may still hold another project's media, which must not be listed as this one's;
  // the list is then empty and assetCount 0.
  const assets = currentProjectId === currentProject?.id ? mediaItems : []
  const { selectedItemIds, selectedTransitionIds } = SelectionStore.getState()
  const selected = items.filter((item) => selectedItemIds.includes(item.id))
  // Evidence stays undefined for an empty or still loading library. It gets the full selection, as
  // the cap applies to the reported ids.
  const mediaEvidence =
    assets.length > 0 && !isLoading
      ? await evidenceBasis(scope, assets, selected, selectedMediaIds, context.signal)
      : undefined
  // The clips and assets were read before this wait, so the run is checked again before they are
  // reported.
  context.assertCurrent()
  return {
    summary: `Read ${quoteOutside(currentProject?.name ?? '', MAX_NAME)}: ${items.length} clips on ${tracks.length} tracks.`,
    data: {
      capabilityManifest,
      project: { id: currentProject?.id, name: currentProject?.name },
      revision: context.revision,
      canvas: { width, height, fps, backgroundColor },
      timeline: { id: id ?? 'main', name, durationFrames: activeTimelineEnd(), inPoint, outPoint },
      playheadFrame: PlaybackStore.getState().currentFrame,
      selectedItemIds: selectedItemIds.slice(0, MAX_LISTED),
      selectedTransitionIds: selectedTransitionIds.slice(0, MAX_LISTED),
      tracks: tracks.slice(0, MAX_LISTED).map((track) => ({
        id: track.id,
        name: track.name,
        kind: trackKindOf(track, items),
        order: track.order,
        locked: track.locked,
        visible: track.visible,
        muted: track.muted,
      })),
      clips: items.slice(0, MAX_LISTED).map(summarizeClip),
      clipCount: items.length,
      markers: markers.slice(0, MAX_LISTED),
      assets: assets.slice(0, MAX_LISTED).map((asset) => ({
        id: asset.id,
        fileName: asset.fileName,
        mimeType: asset.mimeType,
        durationSeconds: asset.duration,
        width: asset.width,
        height: asset.height,
      })),
      assetCount: assets.length,
      mediaEvidence,
    },
  }
}

async function readPlan(
  { projectId }: AgentScope,
  options: NonNullable<ToolArgs<'read_project'>['plan']>,
): Promise<ToolResult> {
  const { projectId: owner, plan, unreadable } = PlanStore.getState()
  if (unreadable !== undefined) {
    refuseInvalid('The plan of this project was made by a newer version and cannot be read here.')
  }
  // A plan that belongs to another project, or none at all, becomes undefined, and the prices and
  // the description are then worked out for no plan.
  const open = (owner === projectId && plan) || undefined
  return describePlan(open, await executorPorts.planPrices(open), options)
}

/** Every layer as one line of text. */
export async function readProjectSnapshot(
  { args }: ToolCall<'read_project_snapshot'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  // Without atFrame the layers are described where the playhead stands; frame 0 is kept, as the
  // default replaces undefined alone.
  const { offset, limit, atFrame = PlaybackStore.getState().currentFrame } = args
  const view = openReviewTimeline()
  const { items, tracks, keyframes, width, height, fps } = view
  const { text, layerCount, listed, nextOffset } = timelineSnapshotText({
    revision,
    canvas: { width, height, fps },
    durationFrames: contentEndFrame(),
    atFrame,
    tracks,
    items,
    keyframes,
    // Bounds use the same view and frame as the listing, so the two describe one moment.
    boundsOf: (item) => snapshotBounds(item, atFrame, view),
    offset,
    limit,
  })
  return {
    summary: `Snapshot of ${listed} of ${layerCount} layers at frame ${atFrame}.`,
    data: { revision, text, layerCount, nextOffset },
  }
}
