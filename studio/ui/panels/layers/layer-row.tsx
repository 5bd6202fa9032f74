import { Bot, ShieldCheck, SquareArrowOutUpRight } from 'lucide'
import type { CSSProperties, KeyboardEvent, MouseEvent } from 'react'
import { updateItem } from '@/document/core/item-commands'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { TimelineItem } from '@/document/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { RenameField } from '@/ui/timeline/rename-field'
import type { LayerTreeNode } from './layer-tree'

const AgentIcon = createIcon(Bot, 'AgentIcon')
const ProtectedIcon = createIcon(ShieldCheck, 'ProtectedIcon')
const OpenIcon = createIcon(SquareArrowOutUpRight, 'OpenIcon')

interface LayerRowProps {
  node: LayerTreeNode
  depth: number
  isSelected: boolean
  /** Null where there is nothing to unfold. */
  isUnfolded: boolean | null
  isRenaming: boolean
  onToggle(): void
  onSelect(event: MouseEvent): void
  onRename(): void
  onRenamed(): void
  onKeyDown(event: KeyboardEvent<HTMLElement>): void
}

export function LayerRow(props: LayerRowProps) {
  const { node, depth, isSelected, isUnfolded, isRenaming } = props
  const { item } = node
  const translate = useTranslate()
  const kind = translate(`editor.propertiesSidebar.kind.${item.type}`)
  const name = item.label.trim() || kind
  const style = { '--depth': depth, '--kind': `var(--color-timeline-${item.type})` } as CSSProperties
  return (
    <div
      role="treeitem"
      tabIndex={0}
      aria-label={name}
      aria-level={depth + 1}
      aria-selected={isSelected}
      aria-expanded={isUnfolded ?? undefined}
      data-hidden={item.hidden || undefined}
      style={style}
      onClick={props.onSelect}
      onDoubleClick={props.onRename}
      onKeyDown={props.onKeyDown}
    >
      <LayerFoldToggle isUnfolded={isUnfolded} onToggle={props.onToggle} />
      <i data-tooltip={kind} />
      {isRenaming ? (
        <RenameField
          name={item.label}
          label={translate('editor.layerTree.rename')}
          onRename={(label) => updateItem(item.id, { label })}
          onEnd={props.onRenamed}
        />
      ) : (
        <span dir="auto" data-tooltip="">
          {name}
        </span>
      )}
      <LayerOwnershipBadges item={item} />
      {item.type === 'composition' && <OpenCompoundClipButton node={node} />}
    </div>
  )
}

function LayerFoldToggle({ isUnfolded, onToggle }: { isUnfolded: boolean | null; onToggle(): void }) {
  const translate = useTranslate()
  return (
    <button
      type="button"
      tabIndex={-1}
      className="quobrix-layer-fold"
      aria-label={translate(isUnfolded ? 'editor.layerTree.fold' : 'editor.layerTree.unfold')}
      aria-hidden={isUnfolded === null}
      data-unfolded={isUnfolded || undefined}
      onClick={(event) => {
        event.stopPropagation()
        onToggle()
      }}
    >
      <ChevronRightIcon size={14} />
    </button>
  )
}

function LayerOwnershipBadges({ item: { ownership } }: { item: TimelineItem }) {
  const translate = useTranslate()
  const badges = [
    { Icon: AgentIcon, label: translate('editor.layerTree.madeByAgent'), isShown: ownership?.madeByAgent },
    { Icon: ProtectedIcon, label: translate('editor.layerTree.protected'), isShown: ownership?.protected },
  ]
  return badges
    .filter(({ isShown }) => isShown)
    .map(({ Icon, label }) => (
      <span key={label} className="quobrix-layer-badge" role="img" aria-label={label} data-tooltip={label}>
        <Icon size={12} />
      </span>
    ))
}

function OpenCompoundClipButton({ node }: { node: LayerTreeNode }) {
  const label = useTranslate()('editor.layerTree.open')
  return (
    <Button
      variant="ghost"
      size="icon-xs"
      tabIndex={-1}
      aria-label={label}
      data-tooltip={label}
      onClick={(event) => {
        event.stopPropagation()
        openCompoundClip(node)
      }}
    >
      <OpenIcon />
    </Button>
  )
}

/** Through the compound clips that hold it, so that the breadcrumbs lead back. */
export function openCompoundClip({ item, route }: LayerTreeNode): void {
  const ids = [...route.map(({ compositionId }) => compositionId), item.compositionId]
  for (const id of ids) {
    if (id) CompositionNavigationStore.getState().enterComposition(id)
  }
}
