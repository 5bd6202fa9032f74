import { useEffect } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { registerSessionSaver } from '@/storage/session-switch'
import { useAutoSave } from './autosave'
import { useIsExporting } from './running-export'
import { saveChanges, saveOpenProject } from './save-project'

/** Whatever happens to the open project, its changes reach the disk. Draws nothing. */
export function KeptProject({ isOpen, isHidden }: { isOpen: boolean; isHidden: boolean }) {
  const isDirty = useStore(useTimelineStore, (state) => state.isDirty)
  const isExporting = useIsExporting()
  useAutoSave({ isDirty, onSave: saveOpenProject, enabled: isOpen })

  useEffect(() => (isOpen ? registerSessionSaver({ flush: saveChanges }) : undefined), [isOpen])

  useEffect(() => {
    if (!isOpen || !isHidden) return
    PlaybackStore.getState().pause()
    // A failure shows in the save state, and autosave tries again.
    if (useTimelineStore.getState().isDirty) saveOpenProject().catch(() => {})
  }, [isOpen, isHidden])

  useEffect(() => {
    // The desktop window saves before it closes.
    if (!isOpen || getDesktopBridge()) return
    const ask = (event: BeforeUnloadEvent) => {
      // What is being typed counts as an edit.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      if (isExporting || useTimelineStore.getState().isDirty) event.preventDefault()
    }
    addEventListener('beforeunload', ask)
    return () => removeEventListener('beforeunload', ask)
  }, [isOpen, isExporting])

  useEffect(() => {
    if (!isOpen) return
    // The browser may end a page in the background at any time.
    const save = () => {
      if (document.visibilityState === 'hidden') saveChanges().catch(() => {})
    }
    document.addEventListener('visibilitychange', save)
    return () => document.removeEventListener('visibilitychange', save)
  }, [isOpen])
  return null
}

/** Edits read the person's choice from the timeline. */
export function useLinkedSelectionSetting(): void {
  const isLinked = useStore(StudioSettingsStore, (state) => state.linkedSelectionEnabled)
  useEffect(() => useTimelineStore.getState().setLinkedSelectionEnabled(isLinked), [isLinked])
}
