import { prepareHistory, runHistoryCommand } from '../core/history'
import { CurrentProjectStore } from '../core/project-store'
import { useTimelineStore } from '../core/timeline-store'
import type { Project, StoredTimeline, TimelineItem } from '../records'
import { isSameData } from '../values/same-data'
import { replaceOpenContent } from './fill-stores'
import { knownRecord } from './known-records'
import { type MergedEdits, mergeEdits } from './merge-edits'
import { CURRENT_SCHEMA_VERSION } from './migrations'
import { loadProjectDocument } from './read-project'
import { withoutAddresses } from './session-addresses'
import { withItems } from './storage-form'

/** What a save of the editor writes. */
export interface SavedContent {
  timeline: StoredTimeline
  metadata: Project['metadata']
}

/** The own content with what another program did to the project since this page read or wrote it. */
export function mergeOutsideEdits(own: SavedContent, stored: Project): MergedEdits<SavedContent> {
  const known = knownRecord(stored.id) ?? stored
  const mine = { ...stored, ...own, schemaVersion: CURRENT_SCHEMA_VERSION }
  const { value, hasConflict } = mergeEdits(readContent(known), readContent(mine), readContent(stored))
  const { timeline, metadata } = readContent({ ...mine, ...value })
  return { value: { timeline: { ...timeline, ...viewOf(own.timeline) }, metadata }, hasConflict }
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
