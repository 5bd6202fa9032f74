/*
 * Builds the commands that the strip and its overflow menu share, each with its words, icon, state
 * and action. `useToolbarCommands` subscribes to the stores behind the switches, so a change there
 * yields a new record and both places redraw from it. `COMMANDS_BY_GROUP` sorts the names of the
 * commands into the groups that fold together; the 'tool' group is left out, as it has a menu of
 * its own. The caller's settings decide whether minimizing is offered and who handles the zoom.
 */
import {
  ChartSpline,
  Diamond,
  Link,
  Magnet,
  PanelBottomClose,
  PanelBottomOpen,
  Scissors,
  UnfoldHorizontal,
  ZoomIn,
  ZoomOut,
} from 'lucide'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { splitAtPlayhead } from '@/editing/clips/split'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import type { CommandWords } from '../hotkey-text'
import { KeyframeEditorModeStore } from '../keyframes/editor-mode'
import type { ToolbarGroup } from './toolbar-folding'
import type { ZoomHandlers } from './zoom-control'

/**
 * The icons are made at module level so that they stay the same component types from render to
 * render.
 */
const SnapIcon = createIcon(Magnet, 'SnapIcon')
const LinkedIcon = createIcon(Link, 'LinkedIcon')
const SplitIcon = createIcon(Scissors, 'SplitIcon')
const ZoomInIcon = createIcon(ZoomIn, 'ZoomInIcon')
const ZoomOutIcon = createIcon(ZoomOut, 'ZoomOutIcon')
const ZoomToFitIcon = createIcon(UnfoldHorizontal, 'ZoomToFitIcon')
const KeyframesIcon = createIcon(Diamond, 'KeyframesIcon')
const GraphIcon = createIcon(ChartSpline, 'GraphIcon')
const MinimizeIcon = createIcon(PanelBottomClose, 'MinimizeIcon')
const RestoreIcon = createIcon(PanelBottomOpen, 'RestoreIcon')

/** A button of the strip, or a row of its overflow menu. */
export type ToolbarCommand = CommandWords & {
  icon: IconComponent
  /** Given for a switch. */
  isPressed?: boolean
  /** As a row. One whose words tell what it switches to has no check mark. */
  isChecked?: boolean
  /**
   * Used while the timeline loads, or when no handler can carry the command out.
   */
  disabled?: boolean
  onClick(): void
}

/**
 * Derived from the hook, so the names in `COMMANDS_BY_GROUP` are checked against the record:
 * renaming a command there without its group entry does not compile.
 */
export type ToolbarCommands = ReturnType<typeof useToolbarCommands>

/** In the order of the overflow menu. */
export const COMMANDS_BY_GROUP = {
  snap: ['snapping', 'linkedSelection'],
  split: ['split'],
  zoom: ['zoomIn', 'zoomOut', 'zoomToFit'],
  keyframes: ['keyframes', 'graph'],
  minimize: ['minimize'],
} as const satisfies Record<Exclude<ToolbarGroup, 'tool'>, readonly (keyof ToolbarCommands)[]>

/**
 * Leaving a field out has a meaning. Without `onToggleMinimized` there is no minimize command;
 * without `zoomHandlers` the zoom steps use the store's own actions and zoom to fit is disabled.
 */
export interface ToolbarSettings {
  isMinimized?: boolean
  onToggleMinimized?(): void
  zoomHandlers?: ZoomHandlers
}

export function useToolbarCommands({ isMinimized, onToggleMinimized, zoomHandlers }: ToolbarSettings) {
  const translate = useTranslate()
  const isLinked = useStore(StudioSettingsStore, (state) => state.linkedSelectionEnabled)
  const isSnapping = useStore(useTimelineStore, (state) => state.snapEnabled)
  const isLoading = useStore(useTimelineStore, (state) => state.isTimelineLoading)
  const areKeyframesOpen = useStore(SelectionStore, (state) => state.editKeyframePanelOpen)
  const isGraph = useStore(KeyframeEditorModeStore, (state) => state.mode === 'graph')
  // Only the actions are taken, so there is no subscription, and a change of zoom does not redraw
  // the toolbar through this line.
  const { zoomIn, zoomOut } = TimelineZoomStore.getState()
  return {
    snapping: {
      icon: SnapIcon,
      hotkey: 'TOGGLE_SNAP',
      isPressed: isSnapping,
      isChecked: isSnapping,
      onClick: useTimelineStore.getState().toggleSnap,
    },
    linkedSelection: {
      icon: LinkedIcon,
      label: translate('timeline.header.linkedSelection'),
      isPressed: isLinked,
      isChecked: isLinked,
      // Negates the value of this render; the subscription above brings a fresh closure after each
      // change.
      onClick: () => StudioSettingsStore.getState().setSetting('linkedSelectionEnabled', !isLinked),
    },
    split: { icon: SplitIcon, hotkey: 'SPLIT_AT_PLAYHEAD', disabled: isLoading, onClick: splitAtPlayhead },
    zoomIn: {
      icon: ZoomInIcon,
      label: translate('timeline.header.zoomIn'),
      hotkey: 'ZOOM_IN_TIMELINE',
      onClick: zoomHandlers?.handleZoomIn ?? zoomIn,
    },
    zoomOut: {
      icon: ZoomOutIcon,
      label: translate('timeline.header.zoomOut'),
      hotkey: 'ZOOM_OUT_TIMELINE',
      onClick: zoomHandlers?.handleZoomOut ?? zoomOut,
    },
    zoomToFit: {
      icon: ZoomToFitIcon,
      label: translate('timeline.header.zoomToFit'),
      hotkey: 'FIT_TIMELINE',
      disabled: !zoomHandlers,
      // The command is disabled without handlers, and the optional call makes it do nothing if it
      // is run all the same.
      onClick: () => zoomHandlers?.handleZoomToFit(),
    },
    keyframes: {
      icon: KeyframesIcon,
      label: translate(`editor.mediaSidebar.${areKeyframesOpen ? 'hide' : 'show'}KeyframeEditor`),
      isPressed: areKeyframesOpen,
      // Closing the panel also takes the `graph` command away, as that one exists only while the
      // panel is open.
      onClick: () => SelectionStore.setState({ editKeyframePanelOpen: !areKeyframesOpen }),
    },
    graph: areKeyframesOpen && {
      icon: GraphIcon,
      label: translate(`timeline.keyframeEditor.legend.${isGraph ? 'sheet' : 'graph'}Mode`),
      isPressed: isGraph,
      // The label names the mode a press leads to: in graph mode it reads from `sheetMode`, and
      // the press sets 'dopesheet'.
      onClick: () => KeyframeEditorModeStore.getState().setMode(isGraph ? 'dopesheet' : 'graph'),
    },
    minimize: onToggleMinimized && {
      icon: isMinimized ? RestoreIcon : MinimizeIcon,
      label: translate(isMinimized ? 'timeline.restore' : 'timeline.minimize'),
      hotkey: 'TOGGLE_TIMELINE',
      onClick: onToggleMinimized,
    },
  } satisfies Record<string, ToolbarCommand | false | undefined>
}
