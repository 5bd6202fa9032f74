/*
 * Renders the editor's rail as a nav of toggle buttons: the inspector first, then one group of
 * buttons for each entry of `PANEL_TAB_GROUPS`, leaving out tabs that `hasSidePanel` rejects. The
 * rail keeps no state of its own. Which button is pressed is derived from `EditorLayoutStore`, and
 * the dot on the inspector also from `SelectionStore`. Clicks go back to the layout store through
 * its pick actions.
 */
import { Captions, Folder, Frame, Shapes, SlidersHorizontal, Sparkles, Type, WandSparkles } from 'lucide'
import { firstOf } from '@/base/known-entries'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { IconButton } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from './layout-store'
import { currentPanelTabViewKey, PANEL_TAB_GROUPS, type PanelTabId } from './panel-tabs'
import { hasSidePanel } from './places'

const InspectorIcon = createIcon(SlidersHorizontal, 'InspectorIcon')

/**
 * Typed as a record over `PanelTabId`, so a new tab id does not compile until it has an icon here.
 */
const TAB_ICONS: Record<PanelTabId, IconComponent> = {
  media: createIcon(Folder, 'AssetsIcon'),
  text: createIcon(Type, 'TextIcon'),
  shapes: createIcon(Shapes, 'ShapesIcon'),
  captions: createIcon(Captions, 'CaptionsIcon'),
  effects: createIcon(WandSparkles, 'EffectsIcon'),
  create: createIcon(Sparkles, 'CreateIcon'),
  canvas: createIcon(Frame, 'CanvasIcon'),
}

/** The tabs of the side panel, along the start edge of the editor. */
export function EditorRail() {
  const translate = useTranslate()
  const isInspecting = useStore(EditorLayoutStore, (state) => state.panelOpen && state.inspecting)
  // Null while the panel is closed or shows the inspector, so that no tab matches and the
  // inspector and a tab are never pressed together.
  const shownTab = useStore(EditorLayoutStore, (state) =>
    state.panelOpen && !state.inspecting ? currentPanelTabViewKey(state) : null,
  )
  const hasSelection = useStore(SelectionStore, (state) => state.selectedItemIds.length > 0)
  const { pickInspector, pickPanelTab } = EditorLayoutStore.getState()
  return (
    <nav
      className="quobrix-editor-rail"
      aria-label={translate('editor.shell.rail')}
      data-testid="editor-panel-rail"
    >
      <RailButton
        Icon={InspectorIcon}
        label={translate('editor.shell.inspector')}
        isActive={isInspecting}
        hasDot={hasSelection && !isInspecting}
        onClick={pickInspector}
      />
      {PANEL_TAB_GROUPS.map((tabs) => (
        <div key={firstOf(tabs).id}>
          {tabs.filter(hasSidePanel).map((tab) => (
            <RailButton
              key={tab.id}
              Icon={TAB_ICONS[tab.id]}
              label={translate(`editor.panels.${tab.id}`)}
              isActive={shownTab === tab.id}
              onClick={() => pickPanelTab(tab.id)}
            />
          ))}
        </div>
      ))}
    </nav>
  )
}

interface RailButtonProps {
  Icon: IconComponent
  label: string
  isActive: boolean
  hasDot?: boolean
  onClick(): void
}

/**
 * `hasDot || undefined` drops the attribute altogether when there is no dot. React would write a
 * plain false as `data-dot="false"`, which a style rule for `[data-dot]` still matches.
 */
function RailButton({ Icon, label, isActive, hasDot, onClick }: RailButtonProps) {
  return (
    <IconButton
      icon={Icon}
      size="icon-sm"
      label={label}
      aria-pressed={isActive}
      data-dot={hasDot || undefined}
      data-tooltip-side="right"
      onClick={onClick}
    />
  )
}
