import { rewriteExpressionReferences } from '@/animation/drivers/expressions'
import { newId } from '@/base/ids'
import type { ItemKeyframes, LayerBehaviour } from '@/document/records'

/** The animation of an item for its copy. What it reads of layers that were copied too, it reads of their copies. */
export function cloneItemKeyframes(
  container: ItemKeyframes,
  itemId: string,
  idOfCopy: ReadonlyMap<string, string>,
): ItemKeyframes {
  const follow = (id: string) => idOfCopy.get(id) ?? id
  const { vectorProperties, discreteProperties, propertyLinks, expressions, behaviours } = container
  return {
    ...container,
    itemId,
    properties: container.properties.map(cloneLane),
    ...(vectorProperties && { vectorProperties: vectorProperties.map(cloneLane) }),
    ...(discreteProperties && { discreteProperties: discreteProperties.map(cloneLane) }),
    ...(propertyLinks && {
      propertyLinks: propertyLinks.map((link) => ({ ...link, sourceItemId: follow(link.sourceItemId) })),
    }),
    ...(expressions && {
      expressions: expressions.map((expression) => ({
        ...expression,
        source: rewriteExpressionReferences(expression.source, follow),
      })),
    }),
    ...(behaviours && { behaviours: behaviours.map((behaviour) => cloneBehaviour(behaviour, follow)) }),
  }
}

function cloneLane<Lane extends { keyframes: { id: string }[] }>(lane: Lane): Lane {
  return { ...lane, keyframes: lane.keyframes.map(cloneKeyframe) }
}

function cloneKeyframe<Key extends { id: string }>(key: Key): Key {
  return { ...key, id: newId() }
}

function cloneBehaviour(behaviour: LayerBehaviour, follow: (id: string) => string): LayerBehaviour {
  const copy = { ...behaviour, id: newId() }
  if ('sourceItemId' in copy && copy.sourceItemId) return { ...copy, sourceItemId: follow(copy.sourceItemId) }
  return copy.type === 'follow-path' ? { ...copy, pathItemId: follow(copy.pathItemId) } : copy
}
