/*
 * Shows the layer tree as a flat list of rows and answers their clicks and keys. The tree is built
 * again when items, tracks or compositions change; the unfolded keys then decide which nodes
 * become rows, and at what depth. Folding and renaming live in this component's state, while
 * selection and navigation go to shared stores. All rows get one actions object, which changes the
 * panel only through the two state setters.
 */
import { type KeyboardEvent, type MouseEvent, useMemo, useState } from 'react'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { currentTimeline } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import { RowBlocks } from '@/ui/kit/row-blocks'
import { useTranslate } from '@/ui/kit/use-translate'
import { LayerRow, type LayerRowActions, openCompoundClip } from './layer-row'
import { buildLayerTree, type LayerTreeNode, type ReachedLayer } from './layer-tree'
import './layer-tree.css'

const ROW_HEIGHT_PX = 28

/** The layers of the open timeline, with those inside its compound clips. */
export function LayerTreePanel() {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const compositions = useStore(CompositionsStore, (state) => state.compositions)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the compositions are read while it is built.
  const tree = useMemo(
    () => buildLayerTree({ items, tracks }, currentTimeline),
    [items, tracks, compositions],
  )
  // Keys contain the way to a layer, so a composition played by two clips unfolds separately in
  // each. Folding a parent leaves the keys below it in the set, and they are unfolded again when
  // it opens.
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set())
  const [renamedKey, setRenamedKey] = useState<string | null>(null)

  // React keeps state setters the same between draws, so the empty dependency list leaves nothing
  // stale.
  const actions = useMemo(() => rowActions(setUnfolded, setRenamedKey), [])
  // Contents are read only for unfolded nodes, because reading them builds the next level.
  // Parented layers come before the contents of a compound clip, both one level deeper.
  const rowsOf = (nodes: readonly LayerTreeNode[], depth: number): { node: LayerTreeNode; depth: number }[] =>
    nodes.flatMap((node) => [
      { node, depth },
      ...(unfolded.has(node.key) ? rowsOf([...node.children, ...node.contents], depth + 1) : []),
    ])
  const label = translate('editor.panels.layers')
  return (
    <section className="quobrix-layer-tree" aria-label={label}>
      {tree.length === 0 && <p>{translate('editor.layerTree.empty')}</p>}
      <div role="tree" aria-label={label} aria-multiselectable="true">
        <RowBlocks rows={rowsOf(tree, 0)} rowHeight={ROW_HEIGHT_PX}>
          {({ node: { key, item, route, children, hasContents }, depth }) => (
            <LayerRow
              key={key}
              layerKey={key}
              item={item}
              route={route}
              depth={depth}
              isUnfolded={children.length > 0 || hasContents ? unfolded.has(key) : null}
              isRenaming={renamedKey === key}
              actions={actions}
            />
          )}
        </RowBlocks>
      </div>
    </section>
  )
}

/** The same for all rows and for good, so that a row is drawn anew for its own layer only. */
function rowActions(
  setUnfolded: (change: (keys: ReadonlySet<string>) => ReadonlySet<string>) => void,
  setRenamedKey: (key: string | null) => void,
): LayerRowActions {
  const fold = (key: string, isUnfolded: boolean) =>
    setUnfolded((keys) => {
      // A changed copy, as React would take the same set for no change.
      const next = new Set(keys)
      if (isUnfolded) next.add(key)
      else next.delete(key)
      return next
    })
  // Layers inside compound clips are not renamed from here; for them the call does nothing.
  const rename = ({ key, route }: ReachedLayer) => {
    if (route.length === 0) setRenamedKey(key)
  }
  const pressKey = (event: KeyboardEvent<HTMLElement>, layer: ReachedLayer) => {
    // Keys from the rename field or a button in the row bubble up to here. They are left alone, so
    // that a space typed into a name does not select the layer.
    if (event.target !== event.currentTarget) return
    const rows = [
      ...event.currentTarget.closest('[role=tree]')!.querySelectorAll<HTMLElement>('[role=treeitem]'),
    ]
    // Neighbours are taken in document order, which is the order shown. Above the first row and
    // below the last there is none, and the focus stays.
    const at = rows.indexOf(event.currentTarget)
    const act = {
      ArrowUp: () => rows[at - 1]?.focus(),
      ArrowDown: () => rows[at + 1]?.focus(),
      ArrowLeft: () => fold(layer.key, false),
      ArrowRight: () => fold(layer.key, true),
      Enter: () => (layer.item.type === 'composition' ? openCompoundClip(layer) : select(event, layer)),
      ' ': () => select(event, layer),
      F2: () => rename(layer),
    }[event.key]
    // Other keys go on to the browser and to outer handlers; those in the table stop here.
    if (!act) return
    event.preventDefault()
    event.stopPropagation()
    act()
  }
  return { fold, select, rename, endRenaming: () => setRenamedKey(null), pressKey }
}

/** A layer inside a compound clip is reached through that clip. */
function selectableId({ item, route }: ReachedLayer): string {
  return route[0]?.clipId ?? item.id
}

function select(event: MouseEvent | KeyboardEvent, layer: ReachedLayer): void {
  const { selectedItemIds, selectItems } = SelectionStore.getState()
  const id = selectableId(layer)
  const isAdded = event.ctrlKey || event.metaKey || event.shiftKey
  // With a modifier key the layer is toggled. If a and b are selected, a leaves b, because the
  // filtered list got shorter; c was not in the list and gives a, b, c. Shift works like Ctrl and
  // selects no range.
  const others = selectedItemIds.filter((other) => other !== id)
  if (!isAdded) selectItems([id])
  else selectItems(others.length < selectedItemIds.length ? others : [...others, id])
}
