/*
 * Checks, describes and applies three ways to drive a layer's properties: an expression, a link to
 * another property, and a list of behaviours. The checks read the current stores and refuse with a
 * pointer to the field at fault, also when the new driver would close a dependency cycle. What a
 * driver may act on or read is decided by drivenPropertyRefusal, reached through checkDriven.
 * Expressions and links are read back after writing and refused if the store doesn't show them.
 * Behaviours are replaced as a whole list, which check and apply both build with storedBehaviours.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { counted } from '@quobrix/agent-core/wording/counted'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { checkBehaviour } from '@/animation/drivers/behaviours'
import {
  dependsThroughParentsOrLinks,
  diagnoseAnimationGraph,
  findLinkCycle,
} from '@/animation/drivers/dependencies'
import { checkExpression } from '@/animation/drivers/expression-checks'
import { sameValueShape } from '@/animation/properties/animatable-properties'
import { compositionIndex } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { layersInOrder } from '@/document/core/tracks'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import {
  hasFromParent,
  removeDirectPropertyLink,
  removePropertyExpression,
  setDirectPropertyLink,
  setPropertyExpression,
} from '@/editing/keys/property-drivers'
import { findClip } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { refuseField } from '../refusals'
import { drivenPropertyRefusal } from './driven-properties'

type Operation<Type extends FinishingOperation['type']> = Extract<FinishingOperation, { type: Type }>

export const DRIVER_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_expression: {
    check: checkSetExpression,
    describe: ({ itemId, property, source }) =>
      source === null
        ? `Remove the expression of ${property} from ${clipName(itemId)}`
        : `Compute ${property} of ${clipName(itemId)} by an expression`,
    apply({ itemId, property, source, enabled = true }) {
      const { id } = editableClip(itemId)
      if (source === null) removePropertyExpression(id, property)
      else setPropertyExpression(id, { type: 'expression', targetProperty: property, source, enabled })
      // One comparison serves both cases: after a removal no expression is found, which counts as
      // null and equals the null source. The enabled state is not compared.
      if ((expressionOf(id, property)?.source ?? null) === source) return
      refuseInvalid('The native expression result did not match. The batch was rolled back.')
    },
  },
  set_property_link: {
    check: checkSetLink,
    describe: ({ itemId, property, source }) =>
      source === null
        ? `Unlink ${property} of ${clipName(itemId)}`
        : `Let ${property} of ${clipName(itemId)} follow ${source.property} of ${clipName(source.itemId)}`,
    apply({ itemId, property, source }) {
      const { id } = editableClip(itemId)
      // Stays null when the link is to be removed. Otherwise it is the ID of the clip found, as
      // the request may name the layer by a handle.
      const sourceItemId = source && findClip(source.itemId).id
      if (!source || !sourceItemId) removeDirectPropertyLink(id, property)
      else {
        const { property: sourceProperty, delayFrames: timeOffsetFrames = 0 } = source
        const link = { sourceItemId, sourceProperty, enabled: true, timeOffsetFrames }
        setDirectPropertyLink(id, { type: 'link', targetProperty: property, ...link })
      }
      const links = KeyframesStore.getState().getKeyframesForItem(id)?.propertyLinks ?? []
      const stored = links.find((link) => link.targetProperty === property)
      // After a removal nothing is stored, so both sides of each comparison are undefined. That is
      // why a null sourceItemId is turned into undefined first.
      if (
        stored?.sourceItemId === (sourceItemId ?? undefined) &&
        stored?.sourceProperty === source?.property
      ) {
        return
      }
      refuseInvalid('The native link result did not match. The batch was rolled back.')
    },
  },
  set_behaviours: {
    check: checkSetBehaviours,
    describe: ({ itemId, behaviours: { length } }) =>
      length === 0
        ? `Remove the behaviours of ${clipName(itemId)}`
        : `Give ${clipName(itemId)} ${counted(length, 'behaviour')}`,
    apply(operation) {
      const { id } = editableClip(operation.itemId)
      // The request holds the full list: behaviours it leaves out are gone afterwards, and an
      // empty list clears them.
      KeyframesStore.getState()._replaceBehaviours(id, storedBehaviours(operation))
    },
  },
}

function checkSetExpression({ itemId, property, source }: Operation<'set_expression'>): void {
  const item = editableClip(itemId)
  if (source === null) {
    // Removal returns before checkDriven, so an expression can still be taken off a property that
    // could no longer be given one.
    if (!expressionOf(item.id, property)) refuseInvalid(`${property} has no expression to remove.`)
    return
  }
  checkDriven(item, property, '/property')
  const { items, itemById, tracks } = ItemsStore.getState()
  const problem = checkExpression({
    itemId: item.id,
    property,
    source,
    compositions: compositionIndex(),
    layers: layersInOrder(items, tracks),
    keyframes: KeyframesStore.getState().keyframes,
    exists: (id) => itemById.has(id),
  })
  if (!problem) return
  const { code, message, cycle, missingItemId } = problem
  // A near match is looked for just when the problem names a missing layer. An empty result adds
  // no suggestion field to the refusal.
  const suggestion = missingItemId && nearest(missingItemId, [...itemById.keys()])
  refuseField(
    { code, pointer: '/source', message, ...(suggestion && { suggestion }) },
    message,
    cycle && { cycle },
  )
}

function checkSetLink({ itemId, property, source }: Operation<'set_property_link'>): void {
  const item = editableClip(itemId)
  // Removing a link needs no further check, not even that there is one: apply then finds nothing
  // stored, which is the result it expects.
  if (!source) return
  const sourceItem = findClip(source.itemId)
  const sourceId = sourceItem.id
  checkDriven(item, property, '/property')
  // The source property has to pass the same test as the driven one, with its own pointer so that
  // the refusal names the right side.
  checkDriven(sourceItem, source.property, '/source/property')
  if (!sameValueShape(property, source.property)) {
    refuseField({
      code: 'invalid',
      pointer: '/source/property',
      message: 'Link a number to a number, and [x, y] (Position, Scale, Anchor) to [x, y].',
    })
  }
  const { itemById } = ItemsStore.getState()
  const { keyframes, getKeyframesForItem } = KeyframesStore.getState()
  const getItem = (id: string) => itemById.get(id)
  // Two kinds of loop are looked for: one among the properties that links join, and one where the
  // source layer itself depends on this layer through parents or links. The second is skipped for
  // a link within one layer, where the layer would simply meet itself.
  const cycle = findLinkCycle(item.id, property, sourceId, source.property, keyframes)
  const isBound =
    sourceId !== item.id && dependsThroughParentsOrLinks(item.id, sourceId, getItem, getKeyframesForItem)
  if (cycle || isBound) {
    const message = 'This link would make the property depend on itself through links or parenting.'
    // The cycle is passed on when the property search found one; a loop found through the layers
    // has no path to show.
    refuseField({ code: 'dependency_cycle', pointer: '/source', message }, message, cycle ? { cycle } : {})
  }
  if (hasFromParent(item.id, property, sourceId)) {
    refuseField({
      code: 'not_allowed',
      pointer: '/source',
      message: 'This layer is parented to that layer already and inherits its transform.',
    })
  }
}

function checkSetBehaviours(operation: Operation<'set_behaviours'>): void {
  const item = editableClip(operation.itemId)
  // The list is checked in the form in which apply will store it, with its IDs filled in and its
  // layers resolved.
  const behaviours = storedBehaviours(operation)
  const ids = behaviours.map(({ id }) => id)
  for (const [index, behaviour] of behaviours.entries()) {
    const pointer = `/behaviours/${index}`
    // indexOf gives the first place of an ID, so the later of two duplicates is blamed. Filled-in
    // IDs can clash as well: if the first behaviour is named behaviour-2 and the second has no ID,
    // the second is refused.
    if (ids.indexOf(behaviour.id) < index) {
      refuseField({ code: 'invalid', pointer: `${pointer}/id`, message: 'Behaviour IDs must be unique.' })
    }
    const issue = checkBehaviour(item, behaviour, pointer)
    if (issue) refuseField(issue)
    checkBehaviourSource(behaviour, pointer)
  }
  const { items, itemById, tracks } = ItemsStore.getState()
  const { keyframes, getKeyframesForItem } = KeyframesStore.getState()
  const own: ItemKeyframes = getKeyframesForItem(item.id) ?? { itemId: item.id, properties: [] }
  // The stored container is left out by identity, and a copy with the new behaviours takes its
  // place in the graph below. A layer without keyframes gets a bare container, which matches none
  // of the others.
  const others = keyframes.filter((container) => container !== own)
  // The whole animation graph is diagnosed as it would be after the change, before anything is
  // written. Other findings are passed over; just a dependency cycle of a behaviour refuses the
  // request.
  const loop = diagnoseAnimationGraph(
    [...others, { ...own, behaviours }],
    (id) => itemById.has(id),
    layersInOrder(items, tracks),
    compositionIndex(),
  ).find(({ kind, code }) => kind === 'behaviour' && code === 'dependency_cycle')
  if (!loop) return
  const message = 'These behaviours would make a property depend on itself.'
  refuseField({ code: 'dependency_cycle', pointer: '/behaviours', message }, message, { cycle: loop.cycle })
}

/** The layer that a behaviour reads must be there and have what it reads. */
function checkBehaviourSource(behaviour: LayerBehaviour, pointer: string): void {
  switch (behaviour.type) {
    case 'spring-follow': {
      const source = findClip(behaviour.sourceItemId)
      // Without a source property, the behaviour reads the same property that it drives, so that
      // is the one the source must have.
      const property = behaviour.sourceProperty ?? behaviour.targetProperty
      checkDriven(source, property, `${pointer}/sourceProperty`)
      return
    }
    case 'look-at':
      // Look-at is checked for the position of its source. The pointer names the layer, as the
      // behaviour's choice of layer is what has to change.
      checkDriven(findClip(behaviour.sourceItemId), 'position', `${pointer}/sourceItemId`)
      return
    case 'follow-path': {
      const path = findClip(behaviour.pathItemId)
      // A shape without path vertices, or with an empty list of them, can't be followed.
      if (path.type === 'shape' && path.pathVertices?.length) return
      const message =
        path.type === 'shape'
          ? `${quoteOutside(path.label)} is no path to follow. Draw one with path() of run_script.`
          : 'Follow-path needs a shape layer.'
      refuseField({ code: 'invalid', pointer: `${pointer}/pathItemId`, message })
    }
  }
}

/** With an id each, those without one by their place; one that a preset made stays part of it. */
function storedBehaviours({ itemId, behaviours }: Operation<'set_behaviours'>): LayerBehaviour[] {
  // Read before the list is replaced, since the preset sources are carried over from here.
  const present = KeyframesStore.getState().getKeyframesForItem(editableClip(itemId).id)?.behaviours ?? []
  return behaviours.map((behaviour, index) => {
    // Places count from one, so the third behaviour without an ID becomes behaviour-3.
    const id = behaviour.id ?? `behaviour-${index + 1}`
    const presetSource = present.find((known) => known.id === id)?.presetSource
    // Later spreads win: the resolved layer IDs and the final ID replace those in the request. A
    // stored preset source is kept when the ID matches.
    return { ...behaviour, ...readLayers(behaviour), id, ...(presetSource && { presetSource }) }
  })
}

/** By their ids, as a request may name layers by their handles. */
function readLayers(behaviour: object): { sourceItemId?: string; pathItemId?: string } {
  // Picks out sourceItemId and pathItemId by name, whatever the behaviour type. An empty value is
  // passed on without a lookup.
  const named = Object.entries(behaviour).filter(([field]) => /^(?:source|path)ItemId$/.test(field))
  return Object.fromEntries(named.map(([field, id]) => [field, id && findClip(id).id]))
}

function checkDriven(item: TimelineItem, property: string, pointer: string): void {
  const message = drivenPropertyRefusal(item, property)
  if (message) refuseField({ code: 'not_allowed', pointer, message })
}

function expressionOf(itemId: string, property: string) {
  const expressions = KeyframesStore.getState().getKeyframesForItem(itemId)?.expressions
  return expressions?.find(({ targetProperty }) => targetProperty === property)
}
