import { newId } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { CompositionsStore } from '../core/compositions-store'
import { patchItem } from '../core/item-patch'
import type { Composition } from '../records'
import { referencedCompositions, type TimelineContent } from './composition-rules'
import { allCompositions } from './compositions'
import { copyTimeline } from './timeline-copy'

/** The compositions that clips and transitions play, and those that these play. */
export function compositionsBehind(content: TimelineContent): Composition[] {
  const byId = new Map(allCompositions().map((composition) => [composition.id, composition]))
  const found = new Map<string, Composition>()
  const waiting = referencedCompositions(content)
  for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
    const composition = byId.get(id)
    if (!composition || found.has(id)) continue
    found.set(id, composition)
    waiting.push(...referencedCompositions(composition))
  }
  return [...found.values()]
}

/**
 * Adds the compositions that this project lacks. Where it has one of the same id with other content, as a copy of the
 * project does, all come under new ids. Call it inside a command.
 */
export function adoptCompositions<Content extends TimelineContent & { compositions: Composition[] }>(
  content: Content,
  isForeign: boolean,
): Content {
  const present = new Map(allCompositions().map((composition) => [composition.id, composition]))
  const isOther = (composition: Composition) => {
    const known = present.get(composition.id)
    return known !== undefined && JSON.stringify(known) !== JSON.stringify(composition)
  }
  const { addComposition } = CompositionsStore.getState()
  if (!isForeign || !content.compositions.some(isOther)) {
    // Its layers may be back on a timeline: then those of the pasted one must not bear their ids.
    for (const composition of content.compositions) {
      if (!present.has(composition.id)) addComposition(copyComposition(composition))
    }
    return content
  }
  const idOfCopy = new Map(content.compositions.map(({ id }) => [id, newId()]))
  const compositions = content.compositions.map((composition) =>
    playing({ ...copyComposition(composition), id: lookUp(idOfCopy, composition.id) }, idOfCopy),
  )
  compositions.forEach(addComposition)
  return { ...playing(content, idOfCopy), compositions }
}

function copyComposition(composition: Composition): Composition {
  const { transitions = [], keyframes = [], markers = [] } = composition
  return { ...composition, ...copyTimeline({ ...composition, transitions, keyframes, markers }) }
}

/** The content with its clips and transitions playing the copies. */
function playing<Content extends TimelineContent>(
  content: Content,
  idOfCopy: ReadonlyMap<string, string>,
): Content {
  const follow = <Playing extends { compositionId?: string }>({ compositionId }: Playing) =>
    compositionId && idOfCopy.get(compositionId)
  return {
    ...content,
    items: content.items.map((item) => {
      const compositionId = follow(item)
      return compositionId ? patchItem(item, { compositionId }) : item
    }),
    ...(content.transitions && {
      transitions: content.transitions.map((transition) => {
        const compositionId = follow(transition)
        return compositionId ? { ...transition, compositionId } : transition
      }),
    }),
  }
}
