import { isSameData } from '@quobrix/agent-core/plain-data'
import { prepareHistory, runHistoryCommand } from '../core/history'
import { CurrentProjectStore } from '../core/project-store'
import { useTimelineStore } from '../core/timeline-store'
import { clearDefaultTrackNames, renumberDefaultTrackNames } from '../core/tracks'
import type { Project, StoredTimeline, TimelineItem, Track } from '../records'
import { replaceOpenContent } from './fill-stores'
import { type MergedEdits, mergeEdits } from './merge-edits'
import { CURRENT_SCHEMA_VERSION } from './migrations'
import { loadProjectDocument } from './read-project'
import { withoutAddresses } from './session-addresses'
import { withItems } from './storage-form'
import { changeTimelines } from './stored-timelines'

/** What a save of the editor writes. */
export interface SavedContent {
  timeline: StoredTimeline
  metadata: Project['metadata']
}

/** The own content with what another program made of `basis`. */
export function mergeOutsideEdits(
  own: SavedContent,
  stored: Project,
  basis: Project,
): MergedEdits<SavedContent> {
  const mine = { ...stored, ...own, schemaVersion: CURRENT_SCHEMA_VERSION }
  const [before, ours, theirs] = [basis, mine, stored].map((record) =>
    readContent(changeTracks(record, clearDefaultTrackNames)),
  ) as [SavedContent, SavedContent, SavedContent]
  const { value, hasConflict } = mergeEdits(before, ours, theirs)
  const { timeline, metadata } = readContent(changeTracks({ ...mine, ...value }, renumberDefaultTrackNames))
  return { value: { timeline: { ...timeline, ...viewOf(own.timeline) }, metadata }, hasConflict }
}

function changeTracks(record: Project, change: (tracks: Track[]) => Track[]): Project {
  return changeTimelines(record, ({ tracks }) => ({ tracks: change(tracks) }))
}

/**
 * Brings content that was merged from `own` into the open editor, as one step. It may have been edited since: then it
 * stays dirty.
 */
export function showOutsideEdits(own: SavedContent, current: SavedContent, merged: SavedContent): void {
  // Stored content has no addresses. Items that nobody else changed keep theirs.
  const addressed = new Map<TimelineItem, TimelineItem>()
  const bare = withItems(current, (item) => {
    const plain = withoutAddresses(item)
    addressed.set(plain, item)
    return plain
  })
  const next = mergeEdits(withItems(own, withoutAddresses), bare, merged).value
  const { timeline, metadata } = withItems(next, (item) => addressed.get(item) ?? item)
  const shown = { timeline: { ...timeline, ...viewOf(current.timeline) }, metadata }
  const isSaved = isSameData(own, current)
  if (!isSameData(shown, current)) {
    prepareHistory()
    runHistoryCommand('OUTSIDE_EDIT', () => {
      CurrentProjectStore.getState().updateProject({ metadata })
      replaceOpenContent(shown.timeline, metadata.fps)
    })
  }
  if (isSaved) useTimelineStore.getState().markClean()
}

/** In the form in which a project opens, so that two programs' ways of writing the same are no difference. */
export function readContent(record: Project): SavedContent {
  const { timeline, metadata } = loadProjectDocument(record).project
  return contentOf({ timeline, metadata })
}

/** Where a person looks is no edit. */
function contentOf({ timeline, metadata }: Pick<Project, 'timeline' | 'metadata'>): SavedContent {
  const {
    currentFrame: _frame,
    zoomLevel: _zoom,
    scrollPosition: _scroll,
    ...content
  } = timeline ?? NO_TIMELINE
  return { timeline: content, metadata }
}

const NO_TIMELINE: StoredTimeline = { tracks: [], items: [] }

function viewOf({ currentFrame, zoomLevel, scrollPosition }: StoredTimeline) {
  return { currentFrame, zoomLevel, scrollPosition }
}
