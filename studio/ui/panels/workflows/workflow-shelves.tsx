/*
 * Shows the built-in workflows as a single row of tiles under a heading, with a button that leads
 * to the full list. WorkflowShelves fills a Shelf, the titled section that the blueprints dialog
 * also uses around its own tiles.
 */
import { ChevronRight } from 'lucide'
import type { ReactNode } from 'react'
import { builtInWorkflows } from '@/creation/home/workflows'
import type { Blueprint } from '@/creation/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { BlueprintTiles } from './blueprint-tiles'
import './workflow-shelves.css'

const MoreIcon = createIcon(ChevronRight, 'MoreIcon')

/**
 * In px, passed to each tile as the height of its picture.
 */
const TILE_HEIGHT = { compact: 112, wide: 140 }

interface WorkflowShelvesProps {
  onChoose(blueprint: Blueprint): void
  onBrowse(list: 'workflows'): void
  compact?: boolean
  disabled?: boolean
}

/** The workflows that the studio brings along, in a row. */
export function WorkflowShelves({ onChoose, onBrowse, compact = false, disabled }: WorkflowShelvesProps) {
  // No onDelete is passed on, so these tiles cannot be deleted, and with detailed off their
  // descriptions appear as tooltips.
  const translate = useTranslate()
  return (
    <div data-testid="blueprint-shelves">
      <Shelf
        label={translate('composer.workflows')}
        more={translate('composer.allWorkflows')}
        onMore={() => onBrowse('workflows')}
      >
        <BlueprintTiles
          blueprints={builtInWorkflows()}
          onChoose={onChoose}
          height={compact ? TILE_HEIGHT.compact : TILE_HEIGHT.wide}
          row
          detailed={false}
          disabled={disabled}
        />
      </Shelf>
    </div>
  )
}

/**
 * The button in the header depends on the text in more; onMore without it has no effect, and
 * leaving out both gives a plain titled section.
 */
export function Shelf(props: { label: string; more?: string; onMore?(): void; children: ReactNode }) {
  const { label, more, onMore, children } = props
  return (
    <section className="quobrix-shelf" aria-label={label}>
      <header>
        <h2>{label}</h2>
        {more && (
          <Button variant="ghost" size="xs" onClick={onMore}>
            {more}
            <MoreIcon />
          </Button>
        )}
      </header>
      {children}
    </section>
  )
}
