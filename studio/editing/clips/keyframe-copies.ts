/*
 * Copies the animation of a layer for its duplicate, so that the two share no key ids and the
 * copy's drivers read the layers copied along with it. copyAnimation takes the keyframes and the
 * ownership marks through the same renewKey and the same maps of copied layers. As a key can turn
 * up in both, renewKey has to give the same new id whenever it gets the same old one; otherwise
 * the marks would point at keys that the copy doesn't have.
 */
import { rewriteExpressionReferences } from '@/animation/drivers/expressions'
import { newId } from '@/base/ids'
import type {
  GroupAnimation,
  ItemKeyframes,
  ItemOwnership,
  LayerBehaviour,
  PropertyExpression,
  PropertyLink,
} from '@/document/records'

/** Where the drivers of copied layers read what was copied with them. */
export interface CopiedLayers {
  /**
   * Has to be complete before any animation is copied: a layer without an entry counts as not
   * copied, and drivers go on reading the original.
   */
  idOfCopy: ReadonlyMap<string, string>
  /** By the label of the original; without an entry the copy bears the same. */
  labelOfCopy: ReadonlyMap<string, string>
}

/** The animation of an item for its copy, with the marks that tell whose keys they are. */
export function copyAnimation(
  source: { keyframes?: ItemKeyframes; ownership?: ItemOwnership },
  itemId: string,
  layers: CopiedLayers,
  renewKey: RenewId,
): { keyframes?: ItemKeyframes; ownership?: ItemOwnership } {
  // What the source lacks stays absent in the result, rather than being set to undefined.
  const { keyframes, ownership } = source
  return {
    ...(keyframes && { keyframes: copyKeyframes(keyframes, itemId, layers, renewKey) }),
    ...(ownership && { ownership: copyOwnership(ownership, layers, renewKey) }),
  }
}

type RenewId = (id: string) => string

function copyKeyframes(
  container: ItemKeyframes,
  itemId: string,
  layers: CopiedLayers,
  renewKey: RenewId,
): ItemKeyframes {
  // Lanes get new key ids, drivers get new sources, and the spread carries over whatever else the
  // container holds.
  const copyLane = laneCopier(renewKey)
  const { vectorProperties, discreteProperties, propertyLinks, expressions, behaviours } = container
  return {
    ...container,
    itemId,
    properties: container.properties.map(copyLane),
    ...(vectorProperties && { vectorProperties: vectorProperties.map(copyLane) }),
    ...(discreteProperties && { discreteProperties: discreteProperties.map(copyLane) }),
    ...(propertyLinks && { propertyLinks: propertyLinks.map((link) => copyLink(link, layers)) }),
    ...(expressions && { expressions: expressions.map((entry) => copyExpression(entry, layers)) }),
    ...(behaviours && { behaviours: behaviours.map((behaviour) => copyBehaviour(behaviour, layers)) }),
  }
}

/** The keys of the person and the agent's own version of the animation, under the ids of the copy. */
function copyOwnership(ownership: ItemOwnership, layers: CopiedLayers, renewKey: RenewId): ItemOwnership {
  // Without marks by hand there are no key ids to renew, so the copy shares this object with the
  // original.
  if (!ownership.manual) return ownership
  const copyLane = laneCopier(renewKey)
  const copyAgentAnimation = (animation: GroupAnimation): GroupAnimation => ({
    properties: animation.properties.map(copyLane),
    discreteProperties: animation.discreteProperties.map(copyLane),
    vectorProperties: animation.vectorProperties.map(copyLane),
    drivers: animation.drivers.map((driver) =>
      driver.type === 'link' ? copyLink(driver, layers) : copyExpression(driver, layers),
    ),
  })
  const manual = Object.entries(ownership.manual).map(([group, entry]) => {
    const { keyframeIds, agentAnimation } = entry
    // The ids in the marks and those in the agent's version are renewed alike, so both still match
    // the keys of the copy.
    const copy = {
      ...entry,
      ...(keyframeIds && { keyframeIds: keyframeIds.map(renewKey) }),
      ...(agentAnimation && { agentAnimation: copyAgentAnimation(agentAnimation) }),
    }
    return [group, copy] as const
  })
  return { ...ownership, manual: Object.fromEntries(manual) }
}

/**
 * Renews only the ids; frames, values and the other fields of a key pass through. The spread is
 * shallow, so nested values are shared with the original lane.
 */
function laneCopier(renewKey: RenewId) {
  return <Lane extends { keyframes: { id: string }[] }>(lane: Lane): Lane => ({
    ...lane,
    keyframes: lane.keyframes.map((key) => ({ ...key, id: renewKey(key.id) })),
  })
}

function copyLink(link: PropertyLink, { idOfCopy }: CopiedLayers): PropertyLink {
  // If A was copied as B, a link that read A now reads B; a link to a layer outside the copy keeps
  // its source.
  return { ...link, sourceItemId: idOfCopy.get(link.sourceItemId) ?? link.sourceItemId }
}

function copyExpression(
  expression: PropertyExpression,
  { idOfCopy, labelOfCopy }: CopiedLayers,
): PropertyExpression {
  // An expression can name a layer by its id or by its label, so both are looked up, and names
  // without an entry stay as written.
  const source = rewriteExpressionReferences(
    expression.source,
    (id) => idOfCopy.get(id) ?? id,
    (label) => labelOfCopy.get(label) ?? label,
  )
  return { ...expression, source }
}

function copyBehaviour(behaviour: LayerBehaviour, { idOfCopy }: CopiedLayers): LayerBehaviour {
  const follow = (id: string) => idOfCopy.get(id) ?? id
  // A behaviour gets a fresh id from newId instead of renewKey, so its new id can't be looked up
  // from the old one.
  const copy = { ...behaviour, id: newId() }
  // An empty or absent source is left as it is.
  if ('sourceItemId' in copy && copy.sourceItemId) return { ...copy, sourceItemId: follow(copy.sourceItemId) }
  return copy.type === 'follow-path' ? { ...copy, pathItemId: follow(copy.pathItemId) } : copy
}
