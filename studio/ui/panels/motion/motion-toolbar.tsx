import { ListFilter } from 'lucide'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { easingName } from '@/locales/catalogue-names'
import { createIcon } from '@/ui/kit/icon'
import { Separator } from '@/ui/kit/separator'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyframeEditorModeStore } from '@/ui/timeline/keyframes/editor-mode'
import { HorizontalZoom } from '@/ui/timeline/keyframes/horizontal-zoom'
import { INTERPOLATION_IDS, InterpolationControls } from '@/ui/timeline/keyframes/interpolation-controls'
import type { TimelinePanelProps } from '@/ui/timeline/timeline-panel'
import { CompositionPath } from '@/ui/timeline/toolbar/composition-path'
import { SequenceTabs } from '@/ui/timeline/toolbar/sequence-tabs'
import '@/ui/timeline/toolbar/timeline-toolbar.css'
import { ToolbarButton } from '@/ui/timeline/toolbar/toolbar-button'
import {
  GraphIcon,
  KeyframesIcon,
  MinimizeIcon,
  RestoreIcon,
  SnapIcon,
  toggleGraphMode,
  toggleKeyframeEditor,
  useToolbarLabels,
} from '@/ui/timeline/toolbar/toolbar-state'
import { MotionKeysStore } from './motion-keys'
import { MotionPanelStore } from './motion-panel-store'
import { motionScale } from './motion-scale'
import { setSelectedMotionEasing } from './selected-keys'

const FilterIcon = createIcon(ListFilter, 'FilterIcon')

type MotionToolbarProps = Pick<TimelinePanelProps, 'isMinimized' | 'onToggleMinimized' | 'addMenu'>

export function MotionToolbar({ isMinimized = false, onToggleMinimized, addMenu }: MotionToolbarProps) {
  const translate = useTranslate()
  const labels = useToolbarLabels(isMinimized)
  const isFiltered = useStore(MotionPanelStore, (state) => state.filter === 'keyframed')
  const hasKeys = useStore(MotionKeysStore, (state) => state.selected.size > 0)
  const isSnapping = useStore(useTimelineStore, (state) => state.snapEnabled)
  const isEditorOpen = useStore(SelectionStore, (state) => state.editKeyframePanelOpen)
  const isGraph = useStore(KeyframeEditorModeStore, (state) => state.mode === 'graph')
  return (
    <div
      role="toolbar"
      aria-label={translate('editor.compose.title')}
      className="quobrix-timeline-toolbar quobrix-motion-toolbar"
    >
      <div className="quobrix-toolbar-start">
        <SequenceTabs />
        <CompositionPath />
      </div>
      <div className="quobrix-toolbar-end">
        <InterpolationControls
          options={INTERPOLATION_IDS.map((value) => ({
            value,
            label: easingName(value),
          }))}
          selected={null}
          disabled={!hasKeys}
          onSelect={setSelectedMotionEasing}
        />
        <Separator orientation="vertical" />
        <ToolbarButton
          icon={FilterIcon}
          label={translate('timeline.keyframeEditor.keyframedOnly')}
          isPressed={isFiltered}
          onClick={() => MotionPanelStore.setState({ filter: isFiltered ? 'all' : 'keyframed' })}
        />
        <ToolbarButton
          icon={SnapIcon}
          label={labels.snapping}
          hotkey="TOGGLE_SNAP"
          isPressed={isSnapping}
          onClick={useTimelineStore.getState().toggleSnap}
        />
        {addMenu}
        <Separator orientation="vertical" />
        <HorizontalZoom scale={motionScale} fitLabel={translate('editor.compose.showWhole')} />
        <Separator orientation="vertical" />
        <ToolbarButton
          icon={KeyframesIcon}
          label={labels.keyframes}
          isPressed={isEditorOpen}
          onClick={toggleKeyframeEditor}
        />
        {isEditorOpen && (
          <ToolbarButton
            icon={GraphIcon}
            label={labels.graph}
            isPressed={isGraph}
            onClick={toggleGraphMode}
          />
        )}
        {onToggleMinimized && (
          <ToolbarButton
            icon={isMinimized ? RestoreIcon : MinimizeIcon}
            label={labels.minimize}
            hotkey="TOGGLE_TIMELINE"
            onClick={onToggleMinimized}
          />
        )}
      </div>
    </div>
  )
}
