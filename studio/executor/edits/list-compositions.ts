/*
 * Answers with one of two listings and changes nothing. With `sequences` it reads the main
 * timeline and the sequence tabs; otherwise it reads the compound clips, and goes through the
 * items of the main timeline and of each compound clip to count where they are used. Both answers
 * carry the revision and the open composition beside one page of entries, and `total` counts the
 * entries before paging.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { compositionNestingDepth, compositionsPlayedBy } from '@/document/compositions/composition-rules'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore, TopLevelSequencesStore } from '@/document/core/navigation-store'
import type { HandlerContext, ToolResult } from '../records'

/** Compound clips, or with `sequences` the main timeline and the sequence tabs. */
export async function listCompositions(
  { args: { offset, limit, sequences } }: ToolCall<'list_compositions'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const page = { revision, openCompositionId: activeCompositionId }
  if (sequences) {
    // The null id stands for the main timeline. It comes first, so it takes position 0 of the
    // paging, and it leaves here as 'main'.
    const listed = [null, ...TopLevelSequencesStore.getState().topLevelSequenceIds].map((id) => {
      const { name, durationFrames, items, fps } = getTimelineForComposition(id)
      const isOpen = id === activeCompositionId
      return { id: id ?? 'main', name, durationFrames, fps, clipCount: items.length, isOpen }
    })
    // The summary names every timeline, but the data holds one page: of five timelines, offset 2
    // and limit 2 give the third and fourth, with a total of 5.
    return {
      summary: `${listed.length} timelines: ${listed.map(({ name }) => `"${outsideText(name)}"`).join(', ')}.`,
      data: { ...page, sequences: listed.slice(offset, offset + limit), total: listed.length },
    }
  }
  const compositions = allCompositions()
  // Wrappers can sit on the main timeline or inside another compound clip, so both are searched.
  const timelines = [null, ...compositions.map(({ id }) => id)].map(getTimelineForComposition)
  // The sound of a wrapper is a clip of the composition too.
  const wrappers = timelines.flatMap(({ items }) => items.filter(({ type }) => type === 'composition'))
  // Depth is measured from the items of the open timeline, so it can change when another one is
  // opened.
  const depth = compositionNestingDepth(ItemsStore.getState().items, compositions)
  return {
    summary: `${compositions.length} compound clips; nesting goes ${depth} levels below the open timeline.`,
    data: {
      ...page,
      depthBelowOpenTimeline: depth,
      compositions: compositions.slice(offset, offset + limit).map((composition) => ({
        id: composition.id,
        name: composition.name,
        kind: composition.editorKind ?? 'sequence',
        width: composition.width,
        height: composition.height,
        fps: composition.fps,
        durationFrames: composition.durationInFrames,
        itemCount: composition.items.length,
        containsCompositionIds: compositionsPlayedBy(composition.items),
        wrapperCount: wrappers.filter(({ compositionId }) => compositionId === composition.id).length,
      })),
      total: compositions.length,
    },
  }
}
