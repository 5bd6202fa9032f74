/*
 * Puts links and expressions on a layer's properties and takes them off again, with one history
 * command for each change. No change goes through unless editableItem finds the item. What is
 * about to be switched on is first held against the keys in KeyframesStore: a link by
 * isRefusedLink, an expression by findExpressionCycle. A refused one is logged and nothing is
 * stored; callers get no answer, as these functions return nothing.
 */
import { findLinkCycle, isParentedTo } from '@/animation/drivers/dependencies'
import { findExpressionCycle } from '@/animation/drivers/expression-checks'
import { createLogger } from '@/base/logger'
import { compositionIndex } from '@/document/compositions/compositions'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { layersInOrder } from '@/document/core/tracks'
import type { PropertyExpression, PropertyLink } from '@/document/records'
import { editableItem } from './editable-item'

const log = createLogger('Timeline')

/**
 * Target properties that a link may not take from the layer's own parent. With A parented to B,
 * linking A's rotation to B is refused, while a link of its opacity passes this test.
 */
const INHERITED: ReadonlySet<string> = new Set([
  'position',
  'x',
  'y',
  'scale',
  'width',
  'height',
  'layerScale',
  'rotation',
])

/** A link that is on may close no loop and repeat nothing that the layer has of a parent. */
export function setDirectPropertyLink(itemId: string, link: PropertyLink): void {
  if (!editableItem(itemId)) return
  const { targetProperty: property, sourceItemId, sourceProperty, enabled } = link
  const details = { itemId, property, sourceItemId, sourceProperty }
  // A link that is off is stored without this test, even if it would close a loop; it is tested
  // once it comes here with `enabled` set.
  if (enabled && isRefusedLink(itemId, link)) {
    log.warn('Cannot create a cyclic or redundant property link', details)
    return
  }
  runHistoryCommand(
    'SET_DIRECT_PROPERTY_LINK',
    () => KeyframesStore.getState()._setDirectPropertyLink(itemId, link),
    details,
  )
}

export function removeDirectPropertyLink(itemId: string, property: string): void {
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  const links = container?.propertyLinks ?? []
  const left = links.filter((link) => link.targetProperty !== property)
  // Without a link on the property both lists have the same length, and returning here keeps an
  // empty step out of the history.
  if (!container || !editableItem(itemId) || left.length === links.length) return
  runHistoryCommand(
    'REMOVE_DIRECT_PROPERTY_LINK',
    () => KeyframesStore.getState().setItemKeyframes({ ...container, propertyLinks: left }),
    { itemId, property },
  )
}

/** One that is on may not read itself; `checked` says that the caller has made sure. */
export function setPropertyExpression(
  itemId: string,
  expression: PropertyExpression,
  { checked = false }: { checked?: boolean } = {},
): void {
  if (!editableItem(itemId)) return
  const { targetProperty: property, source, enabled } = expression
  // The search needs all keys, the layers in track order and the compositions, so a caller that
  // has done it already can spare a second one.
  const cycle =
    enabled && !checked
      ? findExpressionCycle(
          itemId,
          property,
          source,
          KeyframesStore.getState().keyframes,
          layersInOrder(ItemsStore.getState().items, ItemsStore.getState().tracks),
          compositionIndex(),
        )
      : null
  if (cycle) {
    log.warn('Cannot create an expression that depends on itself', { itemId, cycle })
    return
  }
  runHistoryCommand(
    'SET_PROPERTY_EXPRESSION',
    () => KeyframesStore.getState()._setPropertyExpression(itemId, expression),
    { itemId, property, enabled },
  )
}

export function removePropertyExpression(itemId: string, property: string): void {
  const expressions = KeyframesStore.getState().getKeyframesForItem(itemId)?.expressions
  const expression = expressions?.find((entry) => entry.targetProperty === property)
  if (!expression || !editableItem(itemId)) return
  runHistoryCommand(
    'REMOVE_PROPERTY_EXPRESSION',
    () => KeyframesStore.getState()._setPropertyExpression(itemId, { ...expression, source: '' }),
    { itemId, property },
  )
}

function isRefusedLink(itemId: string, link: PropertyLink): boolean {
  const { targetProperty, sourceItemId, sourceProperty } = link
  const { keyframes } = KeyframesStore.getState()
  // Either ground is enough to refuse; null stands for no loop.
  return (
    findLinkCycle(itemId, targetProperty, sourceItemId, sourceProperty, keyframes) !== null ||
    hasFromParent(itemId, targetProperty, sourceItemId)
  )
}

/** Whether the layer moves with that one already, as its child. */
export function hasFromParent(itemId: string, property: string, sourceItemId: string): boolean {
  const { itemById } = ItemsStore.getState()
  // The source's property plays no part: x linked to the parent's opacity is refused just like x
  // linked to its x.
  return INHERITED.has(property) && isParentedTo(itemId, sourceItemId, (id) => itemById.get(id))
}
