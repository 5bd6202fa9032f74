/*
 * Lays out the grading tools for one selected clip in four ways. The clip is looked up from the
 * selection and the items, so a change in either renders the pane again, and it is handed down to
 * the toolbar and the panels. The dock shows one panel at a time behind tabs, the sidebar stacks
 * wheels and curves, and the remaining layouts show just the looks.
 */
import { Palette } from 'lucide'
import { type ReactNode, useState } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '../inspector/property-rows'
import { takesEffects } from '../library/add-effects'
import './color-grade-pane.css'
import { CurvesPanel } from './curves-panel'
import { GradeToolbar } from './grade-toolbar'
import { LooksPanel } from './looks-panel'
import { WheelsPanel } from './wheels-panel'

const ColorIcon = createIcon(Palette, 'ColorIcon')

/**
 * Gives the order of the tabs; each id is also the end of a translation key.
 */
const PANES = ['wheels', 'curves', 'looks'] as const

interface ColorGradePaneProps {
  /** `dock` is a panel of its own, `sidebar` a section of the inspector; the other two offer the looks alone. */
  layout: 'dock' | 'sidebar' | 'compact' | 'popover'
}

/** Grades the first of the selected clips. */
export function ColorGradePane({ layout }: ColorGradePaneProps) {
  const translate = useTranslate()
  const item = useGradedItem()
  // Not bound to the clip: the chosen tab stays when another clip is selected, though the panels
  // themselves start anew.
  const [pane, setPane] = useState<(typeof PANES)[number]>('wheels')
  const title = translate('editor.colorPanel.dockLabel')
  if (!item) {
    // Only the dock keeps its place and explains the empty state; the others vanish.
    return layout === 'dock' ? (
      <p className="quobrix-grade-empty">{translate('editor.colorPanel.nothingSelected')}</p>
    ) : null
  }
  // Building the elements here mounts nothing; a layout mounts those it returns. The key makes the
  // panel drop its local state when the clip changes.
  const looks = <LooksPanel key={item.id} item={item} />
  const toolbar = <GradeToolbar item={item} />
  switch (layout) {
    case 'compact':
      return (
        <PropertySection title={title} icon={ColorIcon}>
          <div className="quobrix-grade-compact">{looks}</div>
        </PropertySection>
      )
    case 'popover':
      return <div className="quobrix-grade-popover">{looks}</div>
    case 'sidebar':
      // Wheels and curves are siblings here, and the bare clip id would give both the same key,
      // hence the prefixes. The dock mounts one panel at a time and can do without.
      return (
        <PropertySection title={title} icon={ColorIcon} defaultOpen={false}>
          <div className="quobrix-grade-sidebar">
            {toolbar}
            <WheelsPanel key={`wheels ${item.id}`} item={item} isDocked={false} />
            <CurvesPanel key={`curves ${item.id}`} item={item} isDocked={false} />
          </div>
        </PropertySection>
      )
    case 'dock':
      // On a locked track inert takes clicks and focus from the whole dock, tabs included.
      return (
        <div className="quobrix-grade-dock" inert={isTrackLocked(item.trackId)}>
          <header>
            <div className="quobrix-segmented">
              {PANES.map((id) => (
                <TabButton key={id} active={id === pane} onClick={() => setPane(id)}>
                  {translate(`editor.colorPanel.panes.${id}`)}
                </TabButton>
              ))}
            </div>
            <span data-tooltip="">{item.label}</span>
            {toolbar}
          </header>
          <div>
            {pane === 'looks' && looks}
            {pane === 'wheels' && <WheelsPanel key={item.id} item={item} isDocked />}
            {pane === 'curves' && <CurvesPanel key={item.id} item={item} isDocked />}
          </div>
        </div>
      )
  }
}

function TabButton({ active, onClick, children }: { active: boolean; onClick(): void; children: ReactNode }) {
  return (
    <button type="button" className="quobrix-segmented-item" aria-pressed={active} onClick={onClick}>
      {children}
    </button>
  )
}

function useGradedItem() {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // Ids without an item drop out, then the first in selection order that takes effects wins: if
  // the first id is gone and the second takes none, the third is graded.
  return selectedIds.flatMap((id) => itemById.get(id) ?? []).find(takesEffects)
}
