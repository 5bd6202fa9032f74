/*
 * Draws one row of the layer tree and passes what happens on it to the panel. Fold and rename
 * state come in as props, and clicks and keys go out through the shared actions together with the
 * layer's key and route. The row reads its selection from the store itself, and a new label goes
 * straight to the document. Buttons inside a row stop their clicks, since the whole row listens
 * for clicks too.
 */
import { Bot, ShieldCheck, SquareArrowOutUpRight } from 'lucide'
import { type CSSProperties, type KeyboardEvent, type MouseEvent, memo, useRef } from 'react'
import { useStore } from '@/base/use-store'
import { updateItem } from '@/document/core/item-commands'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useNearView } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { RenameField } from '@/ui/timeline/rename-field'
import type { ReachedLayer, RouteStep } from './layer-tree'

const AgentIcon = createIcon(Bot, 'AgentIcon')
const ProtectedIcon = createIcon(ShieldCheck, 'ProtectedIcon')
const OpenIcon = createIcon(SquareArrowOutUpRight, 'OpenIcon')

/**
 * The object must stay the same between draws: rows are memoized, and a new one would draw them
 * all again.
 */
export interface LayerRowActions {
  fold(key: string, isUnfolded: boolean): void
  select(event: MouseEvent | KeyboardEvent, layer: ReachedLayer): void
  rename(layer: ReachedLayer): void
  endRenaming(): void
  pressKey(event: KeyboardEvent<HTMLElement>, layer: ReachedLayer): void
}

interface LayerRowProps {
  layerKey: string
  item: TimelineItem
  route: readonly RouteStep[]
  depth: number
  /** Null where there is nothing to unfold. */
  isUnfolded: boolean | null
  isRenaming: boolean
  actions: LayerRowActions
}

/** Its place is kept among thousands; what it shows is drawn near the view. */
export const LayerRow = memo(function LayerRow(props: LayerRowProps) {
  const { layerKey, item, route, depth, isUnfolded, isRenaming, actions } = props
  const translate = useTranslate()
  const row = useRef<HTMLDivElement>(null)
  // Away from the view the row is a bare element that still has its role, label, level and
  // handlers, so it can take the focus before its contents exist.
  const isDrawn = useNearView(row)
  // Only layers of the open timeline, whose route is empty, can be marked. A layer inside a
  // compound clip stays unmarked even when a click on it has selected the clip around it.
  const isSelected = useStore(
    SelectionStore,
    (state) => route.length === 0 && state.selectedItemIdSet.has(item.id),
  )
  const layer = { key: layerKey, item, route }
  const kind = translate(`editor.propertiesSidebar.kind.${item.type}`)
  // A label of blanks counts as none and gives way to the kind; the rename field still starts from
  // the stored label.
  const name = item.label.trim() || kind
  const style = { '--depth': depth, '--kind': `var(--color-timeline-${item.type})` } as CSSProperties
  return (
    <div
      ref={row}
      role="treeitem"
      tabIndex={0}
      aria-label={name}
      aria-level={depth + 1}
      aria-selected={isSelected}
      aria-expanded={isUnfolded ?? undefined}
      data-hidden={item.hidden || undefined}
      style={style}
      onClick={(event) => actions.select(event, layer)}
      onDoubleClick={() => actions.rename(layer)}
      onKeyDown={(event) => actions.pressKey(event, layer)}
    >
      {isDrawn && (
        <>
          <LayerFoldToggle isUnfolded={isUnfolded} onToggle={() => actions.fold(layerKey, !isUnfolded)} />
          <i data-tooltip={kind} />
          {isRenaming ? (
            <RenameField
              name={item.label}
              label={translate('editor.layerTree.rename')}
              onRename={(label) => updateItem(item.id, { label })}
              onEnd={actions.endRenaming}
            />
          ) : (
            <span dir="auto" data-tooltip="">
              {name}
            </span>
          )}
          <LayerOwnershipBadges item={item} />
          {item.type === 'composition' && <OpenCompoundClipButton layer={layer} />}
        </>
      )}
    </div>
  )
})

/**
 * Null means that there is nothing to unfold: the button is still rendered, but hidden from
 * assistive technology. It is no tab stop, as the arrow keys on the row do the same.
 */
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
        // Otherwise the click would also reach the row and change the selection.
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
  // Without ownership both flags are undefined and no badge is left.
  return badges
    .filter(({ isShown }) => isShown)
    .map(({ Icon, label }) => (
      <span key={label} className="quobrix-layer-badge" role="img" aria-label={label} data-tooltip={label}>
        <Icon size={12} />
      </span>
    ))
}

function OpenCompoundClipButton({ layer }: { layer: ReachedLayer }) {
  const label = useTranslate()('editor.layerTree.open')
  return (
    <IconButton
      icon={OpenIcon}
      tabIndex={-1}
      label={label}
      onClick={(event) => {
        event.stopPropagation()
        openCompoundClip(layer)
      }}
    />
  )
}

/** Through the compound clips that hold it, so that the breadcrumbs lead back. */
export function openCompoundClip({ item, route }: ReachedLayer): void {
  // Outermost first: for a layer reached through card and then badge that itself plays deep, the
  // ids are card, badge, deep. The route counts from the open timeline, so it fits only while that
  // timeline is open.
  const ids = [...route.map(({ compositionId }) => compositionId), item.compositionId]
  for (const id of ids) {
    if (id) CompositionNavigationStore.getState().enterComposition(id)
  }
}
