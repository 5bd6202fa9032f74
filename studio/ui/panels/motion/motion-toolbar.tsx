/*
 * Lays out the toolbar of the motion panel, with navigation at the start and editing and view
 * controls at the end. Snapping, keyframes, graph and minimize come ready-made from the shared
 * toolbar commands, while the filter and the easing buttons work on the motion panel's own stores.
 * The zoom acts on motionScale, the same scale by which the rows place their keys.
 */
import { ListFilter } from 'lucide'
import { useStore } from '@/base/use-store'
import { easingLabel } from '@/locales/catalogue-names'
import { createIcon } from '@/ui/kit/icon'
import { Separator } from '@/ui/kit/separator'
import { useTranslate } from '@/ui/kit/use-translate'
import { HorizontalZoom } from '@/ui/timeline/keyframes/horizontal-zoom'
import { INTERPOLATION_IDS, InterpolationControls } from '@/ui/timeline/keyframes/interpolation-controls'
import type { TimelinePanelProps } from '@/ui/timeline/timeline-panel'
import { CompositionPath } from '@/ui/timeline/toolbar/composition-path'
import { SequenceTabs } from '@/ui/timeline/toolbar/sequence-tabs'
import '@/ui/timeline/toolbar/timeline-toolbar.css'
import { ToolbarButton } from '@/ui/timeline/toolbar/toolbar-button'
import { useToolbarCommands } from '@/ui/timeline/toolbar/toolbar-commands'
import { MotionKeysStore } from './motion-keys'
import { MotionPanelStore } from './motion-panel-store'
import { motionScale } from './motion-scale'
import { setSelectedMotionEasing } from './selected-keys'

const FilterIcon = createIcon(ListFilter, 'FilterIcon')

type MotionToolbarProps = Pick<TimelinePanelProps, 'isMinimized' | 'onToggleMinimized' | 'addMenu'>

/**
 * The add menu is taken out because it is rendered as given; the remaining props go on to the
 * shared commands.
 */
export function MotionToolbar({ addMenu, ...settings }: MotionToolbarProps) {
  const translate = useTranslate()
  // Graph and minimize can be absent, and their buttons are then left out.
  const { snapping, keyframes, graph, minimize } = useToolbarCommands(settings)
  // The button switches between 'keyframed' and 'all', and shows as pressed for the first.
  const isFiltered = useStore(MotionPanelStore, (state) => state.filter === 'keyframed')
  // Easing needs at least one selected key. Reduced to a boolean, the value stays the same while
  // the selection grows from 1 key to 5.
  const hasKeys = useStore(MotionKeysStore, (state) => state.selected.size > 0)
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
            label: easingLabel(value),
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
        <ToolbarButton {...snapping} />
        {addMenu}
        <Separator orientation="vertical" />
        <HorizontalZoom scale={motionScale} fitLabel={translate('editor.compose.showWhole')} />
        <Separator orientation="vertical" />
        <ToolbarButton {...keyframes} />
        {graph && <ToolbarButton {...graph} />}
        {minimize && <ToolbarButton {...minimize} />}
      </div>
    </div>
  )
}
