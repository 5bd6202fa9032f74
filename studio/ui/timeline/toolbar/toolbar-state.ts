import { ChartSpline, Diamond, Link, Magnet, PanelBottomClose, PanelBottomOpen, Scissors } from 'lucide'
import { type RefObject, useLayoutEffect, useState } from 'react'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyframeEditorModeStore } from '../keyframes/editor-mode'
import { foldedGroups, type ToolbarGroup, toolbarSideWidth } from './toolbar-folding'

export const SnapIcon = createIcon(Magnet, 'SnapIcon')
export const LinkedIcon = createIcon(Link, 'LinkedIcon')
export const SplitIcon = createIcon(Scissors, 'SplitIcon')
export const KeyframesIcon = createIcon(Diamond, 'KeyframesIcon')
export const GraphIcon = createIcon(ChartSpline, 'GraphIcon')
export const MinimizeIcon = createIcon(PanelBottomClose, 'MinimizeIcon')
export const RestoreIcon = createIcon(PanelBottomOpen, 'RestoreIcon')

interface ToolbarState {
  folded: ReadonlySet<ToolbarGroup>
  /** While the timeline loads. */
  editsLocked: boolean
}

/** Follows the size of the strip and of its centre. */
export function useToolbarState(
  strip: RefObject<HTMLElement | null>,
  center: RefObject<HTMLElement | null>,
): ToolbarState {
  const [sideWidth, setSideWidth] = useState(0)
  const editsLocked = useStore(useTimelineStore, (state) => state.isTimelineLoading)
  useLayoutEffect(() => {
    const { current: whole } = strip
    const { current: middle } = center
    if (!whole || !middle || typeof ResizeObserver === 'undefined') return
    const measure = () => setSideWidth(toolbarSideWidth(whole.offsetWidth, middle.offsetWidth))
    const sizes = new ResizeObserver(measure)
    sizes.observe(whole)
    sizes.observe(middle)
    measure()
    return () => sizes.disconnect()
  }, [strip, center])
  return { folded: foldedGroups(sideWidth), editsLocked }
}

/** What strip and overflow menu say alike. */
export function useToolbarLabels(isMinimized: boolean) {
  const translate = useTranslate()
  const areKeyframesOpen = useStore(SelectionStore, (state) => state.editKeyframePanelOpen)
  const mode = useStore(KeyframeEditorModeStore, (state) => state.mode)
  return {
    snapping: translate('timeline.header.snapping'),
    linked: translate('timeline.header.linkedSelection'),
    split: translate('timeline.keyframeEditor.split'),
    keyframes: areKeyframesOpen
      ? translate('editor.mediaSidebar.hideKeyframeEditor')
      : translate('editor.mediaSidebar.showKeyframeEditor'),
    graph:
      mode === 'graph'
        ? translate('timeline.keyframeEditor.legend.sheetMode')
        : translate('timeline.keyframeEditor.legend.graphMode'),
    minimize: isMinimized ? translate('timeline.restore') : translate('timeline.minimize'),
  }
}

/** Whether edits take the sound of a clip along. */
export function toggleLinkedSelection(): void {
  const { linkedSelectionEnabled, setSetting } = StudioSettingsStore.getState()
  setSetting('linkedSelectionEnabled', !linkedSelectionEnabled)
}

export function toggleKeyframeEditor(): void {
  const { editKeyframePanelOpen } = SelectionStore.getState()
  SelectionStore.setState({ editKeyframePanelOpen: !editKeyframePanelOpen })
}

export function toggleGraphMode(): void {
  const { mode, setMode } = KeyframeEditorModeStore.getState()
  setMode(mode === 'graph' ? 'dopesheet' : 'graph')
}
