/*
 * Looks for unmeasured voices at the start and whenever the items change, measures them in the
 * background and writes the result into every timeline. `renewVoices` answers a function from item
 * to item, which `write` applies to whatever the timelines hold by then, so edits made during the
 * measuring are kept.
 */
import { createLogger } from '@/base/logger'
import { changeEveryTimeline } from '@/document/compositions/every-timeline'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { isUnmeasuredVoice, renewVoices } from '@/executor/edits/finishing/voiced-ranges'

const log = createLogger('FollowVoices')

/** Measures the voices of an older project, and of clips that got another medium. Answers how to end it. */
export function followVoices(): () => void {
  const stop = new AbortController()
  /** Those that can't be read are not asked for again. */
  const asked = new Set<string | undefined>()
  // Lets one measurement run at a time; a look taken meanwhile finds nothing to do.
  let isMeasuring = false
  const look = async () => {
    const voices = isMeasuring ? [] : allItems().filter(isUnmeasuredVoice)
    const fresh = voices.filter(({ mediaId }) => !asked.has(mediaId))
    if (fresh.length === 0) return
    isMeasuring = true
    // Marked before the measuring, so that media whose measurement fails stay marked and are not
    // tried again at each change.
    for (const { mediaId } of fresh) asked.add(mediaId)
    const renew = await renewVoices(fresh, stop.signal).catch((error) => {
      if (!stop.signal.aborted) log.warn('Voices could not be measured', error)
      return null
    })
    isMeasuring = false
    if (!renew || stop.signal.aborted) return
    // A new object means that the voice was measured. Its medium is released, so a later clip of
    // it can be measured too; an unchanged item leaves its medium marked.
    for (const voice of fresh) if (renew(voice) !== voice) asked.delete(voice.mediaId)
    write(renew)
  }
  const unsubscribe = ItemsStore.subscribe(({ items }, before) => {
    if (items !== before.items) void look()
  })
  void look()
  return () => {
    unsubscribe()
    stop.abort()
  }
}

/** Nothing of it is an edit of the person. */
function write(renew: (item: TimelineItem) => TimelineItem): void {
  changeEveryTimeline((timeline) => {
    const items = timeline.items.map(renew)
    // A timeline without a renewed item is handed back as the same object, so it does not count as
    // changed.
    return items.some((item, at) => item !== timeline.items[at]) ? { ...timeline, items } : timeline
  })
  useTimelineStore.getState().markDirty()
}

function allItems(): TimelineItem[] {
  const nested = CompositionsStore.getState().compositions.flatMap(({ items }) => items)
  return [...ItemsStore.getState().items, ...nested]
}
