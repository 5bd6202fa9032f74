import { type KeyboardEvent, type MouseEvent, useMemo, useState } from 'react'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { resolveTimeline } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { buildLayerTree, type LayerTreeNode } from './layer-tree'
import './layer-tree.css'
import { LayerRow, openCompoundClip } from './layer-row'

/** The layers of the open timeline, with those inside its compound clips. */
export function LayerTreePanel() {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const compositions = useStore(CompositionsStore, (state) => state.compositions)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the compositions are read while it is built.
  const tree = useMemo(
    () => buildLayerTree({ items, tracks }, resolveTimeline),
    [items, tracks, compositions],
  )
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set())
  const [renamedKey, setRenamedKey] = useState<string | null>(null)

  const fold = (key: string, isUnfolded: boolean) => {
    const next = new Set(unfolded)
    if (isUnfolded) next.add(key)
    else next.delete(key)
    setUnfolded(next)
  }
  const rename = ({ key, route }: LayerTreeNode) => {
    if (route.length === 0) setRenamedKey(key)
  }
  const pressKey = (event: KeyboardEvent<HTMLElement>, node: LayerTreeNode) => {
    if (event.target !== event.currentTarget) return
    const rows = [
      ...event.currentTarget.closest('[role=tree]')!.querySelectorAll<HTMLElement>('[role=treeitem]'),
    ]
    const at = rows.indexOf(event.currentTarget)
    const act = {
      ArrowUp: () => rows[at - 1]?.focus(),
      ArrowDown: () => rows[at + 1]?.focus(),
      ArrowLeft: () => fold(node.key, false),
      ArrowRight: () => fold(node.key, true),
      Enter: () => (node.item.type === 'composition' ? openCompoundClip(node) : select(event, node)),
      ' ': () => select(event, node),
      F2: () => rename(node),
    }[event.key]
    if (!act) return
    event.preventDefault()
    event.stopPropagation()
    act()
  }
  const rowsOf = (nodes: readonly LayerTreeNode[], depth: number): React.ReactNode[] =>
    nodes.flatMap((node) => {
      const inner = [...node.children, ...node.contents]
      const isUnfolded = unfolded.has(node.key)
      return [
        <LayerRow
          key={node.key}
          node={node}
          depth={depth}
          isSelected={node.route.length === 0 && selectedIds.includes(node.item.id)}
          isUnfolded={inner.length > 0 ? isUnfolded : null}
          isRenaming={renamedKey === node.key}
          onToggle={() => fold(node.key, !isUnfolded)}
          onSelect={(event) => select(event, node)}
          onRename={() => rename(node)}
          onRenamed={() => setRenamedKey(null)}
          onKeyDown={(event) => pressKey(event, node)}
        />,
        ...(isUnfolded ? rowsOf(inner, depth + 1) : []),
      ]
    })
  const label = translate('editor.panels.layers', { defaultValue: 'Layers' })
  return (
    <section className="quobrix-layer-tree" aria-label={label}>
      {tree.length === 0 && <p>{translate('editor.layerTree.empty', { defaultValue: 'No layers yet.' })}</p>}
      <div role="tree" aria-label={label} aria-multiselectable="true">
        {rowsOf(tree, 0)}
      </div>
    </section>
  )
}

/** A layer inside a compound clip is reached through that clip. */
function selectableId({ item, route }: LayerTreeNode): string {
  return route[0]?.clipId ?? item.id
}

function select(event: MouseEvent | KeyboardEvent, node: LayerTreeNode): void {
  const { selectedItemIds, selectItems } = SelectionStore.getState()
  const id = selectableId(node)
  const isAdded = event.ctrlKey || event.metaKey || event.shiftKey
  const others = selectedItemIds.filter((other) => other !== id)
  if (!isAdded) selectItems([id])
  else selectItems(others.length < selectedItemIds.length ? others : [...others, id])
}
