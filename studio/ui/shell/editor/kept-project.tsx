import { useEffect, useLayoutEffect } from 'react'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { catchUpCover, takeOutsideEdits } from '@/document/load/save-timeline'
import { isSessionClosing, registerSessionSaver } from '@/storage/session-switch'
import { leavingInterruptsWork } from '../home/leave-blockers'
import { useAutoSave } from './autosave'
import { saveChanges, saveOpenProject } from './save-project'

const LOOK_OUTSIDE_MS = 2_000

/** Whatever happens to the open project, its changes reach the disk. Draws nothing. */
export function KeptProject({ isOpen, isHidden }: { isOpen: boolean; isHidden: boolean }) {
  const isDirty = useStore(useTimelineStore, (state) => state.isDirty)
  useAutoSave({ isDirty, onSave: saveOpenProject, enabled: isOpen })

  useEffect(() => (isOpen ? registerSessionSaver({ flush: saveChanges }) : undefined), [isOpen])

  useEffect(() => {
    if (!isOpen || !isHidden) return
    PlaybackStore.getState().pause()
    // A failure shows in the save state, and autosave tries again.
    saveChanges().catch(() => {})
  }, [isOpen, isHidden])

  // Before the preview ends and another project may open: its picture becomes the cover.
  useLayoutEffect(() => {
    if (!isOpen || isHidden) return
    return () => {
      const { currentProject } = CurrentProjectStore.getState()
      if (currentProject) void catchUpCover(currentProject.id)
    }
  }, [isOpen, isHidden])

  useEffect(() => {
    if (!isOpen) return
    // The browser asks the person. The desktop host takes the question as its sign to have all saved first.
    const ask = (event: BeforeUnloadEvent) => {
      // Whoever leaves the session has saved, or has said that nothing need be.
      if (isSessionClosing()) return
      // What is being typed counts as an edit.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      if (leavingInterruptsWork() || useTimelineStore.getState().isDirty) event.preventDefault()
    }
    addEventListener('beforeunload', ask)
    return () => removeEventListener('beforeunload', ask)
  }, [isOpen])

  useEffect(() => {
    if (!isOpen) return
    // The browser may end a page in the background at any time.
    const save = () => {
      if (document.visibilityState === 'hidden') saveChanges().catch(() => {})
    }
    document.addEventListener('visibilitychange', save)
    return () => document.removeEventListener('visibilitychange', save)
  }, [isOpen])

  useEffect(() => (isOpen ? followOutsideEdits() : undefined), [isOpen])
  return null
}

/** The command line and agents may edit the project as well. */
function followOutsideEdits(): () => void {
  let isLooking = false
  const look = async () => {
    const projectId = CurrentProjectStore.getState().currentProject?.id
    if (!projectId || isLooking || document.visibilityState === 'hidden') return
    isLooking = true
    // What keeps it from being read leaves it unsaved, and is told by the next save.
    await takeOutsideEdits(projectId).catch(() => {})
    isLooking = false
  }
  const timer = setInterval(look, LOOK_OUTSIDE_MS)
  addEventListener('focus', look)
  return () => {
    clearInterval(timer)
    removeEventListener('focus', look)
  }
}

/** Edits read the person's choice from the timeline. */
export function useLinkedSelectionSetting(): void {
  const isLinked = useStore(StudioSettingsStore, (state) => state.linkedSelectionEnabled)
  useEffect(() => useTimelineStore.getState().setLinkedSelectionEnabled(isLinked), [isLinked])
}
