/*
 * Draws a row of chips for switching between the pages and library categories of one tab. Both
 * kinds become entries of the same shape, so a single loop draws them, and a press goes to the
 * layout store, which also opens the side panel.
 */
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { attachFadingStrip } from '@/ui/kit/fading-strip'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from './layout-store'
import type { PanelTab } from './panel-tabs'
import { isPanelOffered } from './places'

/** The pages and library categories of a tab, where it has more than one. */
export function PanelGroupChips({ tab }: { tab: PanelTab }) {
  const translate = useTranslate()
  const activeTab = useStore(EditorLayoutStore, (state) => state.activeTab)
  const libraryCategory = useStore(EditorLayoutStore, (state) => state.libraryCategory)
  // Read without subscribing, as the actions stay the same for the life of the store.
  const { setActiveTab, showLibraryCategory } = EditorLayoutStore.getState()
  const chips = [
    ...tab.pages.filter(isPanelOffered).map((id) => ({
      id,
      label: translate(`editor.panels.${id}`),
      isActive: activeTab === id,
      show: () => setActiveTab(id),
    })),
    ...tab.categories.filter(isPanelOffered).map((category) => ({
      id: category,
      label: translate(`editor.libraryCategories.${category}`),
      isActive: activeTab === 'library' && libraryCategory === category,
      // Sets the tab to 'library' along with the category. The store remembers the category while
      // another page is shown, which is why isActive checks both.
      show: () => showLibraryCategory(category),
    })),
  ]
  // Counts what is left after filtering: a tab with three pages of which one is offered, and no
  // categories, shows no chips.
  if (chips.length < 2) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot scroll sideways.
    <div
      ref={(strip) => (strip ? attachFadingStrip(strip) : undefined)}
      className="quobrix-panel-chips quobrix-tab-scroller"
      role="group"
      aria-label={translate('editor.shell.groupsLabel')}
    >
      {chips.map(({ id, label, isActive, show }) => (
        <Button key={id} variant="ghost" size="xs" aria-pressed={isActive} onClick={show}>
          {label}
        </Button>
      ))}
    </div>
  )
}
