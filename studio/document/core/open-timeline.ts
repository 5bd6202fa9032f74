import { builtFrom } from '@/base/built-from'
import { getLoadedProjectId } from '../load/loaded-project'
import type { LiveTimeline, Track } from '../records'
import { CompositionsStore } from './compositions-store'
import { ItemsStore } from './items-store'
import { KeyframesStore } from './keyframes-store'
import { linkedGroupMembers } from './linked-clips'
import { CompositionNavigationStore } from './navigation-store'
import { CurrentProjectStore } from './project-store'
import { useTimelineStore } from './timeline-store'
import { TransitionsStore } from './transitions-store'

/** Where the last item ends, counted at `fps` when given. */
export function contentEndFrame(fps?: number): number {
  const end = ItemsStore.getState().maxItemEndFrame
  return fps === undefined ? end : Math.round((end * fps) / useTimelineStore.getState().fps)
}

/** As above, but a 2D composition ends at its set length. Frames at or past it show nothing. */
export function activeTimelineEnd(): number {
  return setTimelineLength() ?? contentEndFrame()
}

/** Of an open 2D composition, whatever lies in it; null for timelines that end with their last item. */
export function setTimelineLength(): number | null {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const composition = activeCompositionId && CompositionsStore.getState().getComposition(activeCompositionId)
  return composition && composition.editorKind === 'composite-2d' ? composition.durationInFrames : null
}

/** Names the open timeline for work that waits and then checks that it still is; null while a project opens. */
export function openTimelineKey(): string | null {
  const projectId = CurrentProjectStore.getState().currentProject?.id ?? null
  if (projectId !== getLoadedProjectId() || useTimelineStore.getState().isTimelineLoading) return null
  return `${projectId}/${CompositionNavigationStore.getState().activeCompositionId}`
}

/** In and out points held inside the open timeline; an empty one holds none. */
export function pointsInTimeline(
  inPoint: number | null,
  outPoint: number | null,
): { inPoint: number | null; outPoint: number | null } {
  const end = activeTimelineEnd()
  const held = (point: number | null, last: number) =>
    point === null || end === 0 ? point : Math.max(0, Math.min(point, last))
  return { inPoint: held(inPoint, end - 1), outPoint: held(outPoint, end) }
}

/** The label, with a number added when another layer bears it. */
export function uniqueLayerLabel(label: string): string {
  const wanted = label.trim()
  const taken = new Set(ItemsStore.getState().items.map((item) => item.label))
  let unique = wanted
  for (let number = 2; taken.has(unique); number++) unique = `${wanted} ${number}`
  return unique
}

export function liveTimeline(): LiveTimeline {
  const { items, tracks } = ItemsStore.getState()
  const { transitions } = TransitionsStore.getState()
  return { items, tracks, transitions, keyframes: KeyframesStore.getState().keyframes }
}

const lockedTrackIds = builtFrom(
  () => [ItemsStore.getState().tracks],
  () => {
    const { tracks } = ItemsStore.getState()
    const locked = new Set(tracks.flatMap(({ id, locked }) => (locked ? id : [])))
    const isLocked = ({ id, parentTrackId = '' }: Track) => locked.has(id) || locked.has(parentTrackId)
    return new Set(tracks.filter(isLocked).map(({ id }) => id))
  },
)

/** The track is locked, or the group that it is in. */
export function isTrackLocked(trackId: string): boolean {
  return lockedTrackIds().has(trackId)
}

/** One of these clips, or a linked companion that the edit takes along, lies on a locked track. */
export function refusesEdit(itemIds: readonly string[]): boolean {
  return lockedTrackOf(itemIds) !== undefined
}

export function lockedTrackOf(itemIds: readonly string[]): Track | undefined {
  const { items, itemById, tracks } = ItemsStore.getState()
  if (!tracks.some((track) => track.locked)) return undefined
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const edited = new Set(
    itemIds.map((id) => (linkedSelectionEnabled ? linkedGroupMembers(items, id) : [itemById.get(id)])),
  )
  const trackIds = new Set([...edited].flatMap((members) => members.map((item) => item?.trackId)))
  return tracks.find(({ id }) => trackIds.has(id) && isTrackLocked(id))
}
