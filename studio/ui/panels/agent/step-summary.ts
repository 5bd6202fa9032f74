/*
 * Condenses a list of step lines into one capitalised sentence. Counts are added up per category,
 * the first few categories get a phrase each, and the remaining ones share a single number.
 * Thoughts are tallied apart and matter only when no other category was counted.
 */
import { firstOf, lastOf } from '@/base/known-entries'
import type { StepCategory, StepLine } from '@/conversation/panel/step-lines'
import type { useTranslate } from '@/ui/kit/use-translate'

const NAMED_CATEGORIES = 2
const UNDONE: ReadonlySet<string> = new Set(['denied', 'cancelled'])

/** One line for a list of steps; what did not happen and thoughts count only where there is nothing else. */
export function summarizeSteps(
  lines: readonly StepLine[],
  translate: ReturnType<typeof useTranslate>,
): string {
  const counts = new Map<Exclude<StepCategory, 'thought'>, number>()
  let thoughts = 0
  const done = lines.filter(({ failed, status }) => !failed && !UNDONE.has(status))
  for (const { category, count } of done.length > 0 ? done : lines) {
    if (category === 'thought') thoughts += count
    else counts.set(category, (counts.get(category) ?? 0) + count)
  }
  if (counts.size === 0) {
    return thoughts === 1 ? firstOf(lines).text : translate('agentPanel.steps.thoughts', { count: thoughts })
  }
  // A Map keeps insertion order, so the categories named are those met first, not the largest.
  // Counts of 3, 2, 4 and 1 name the 3 and the 2 and leave 5 for the rest.
  const totals = [...counts]
  const phrases = totals
    .slice(0, NAMED_CATEGORIES)
    .map(([category, count]) => translate(`agentPanel.steps.${category}`, { count }))
  const more = totals.slice(NAMED_CATEGORIES).reduce((sum, [, count]) => sum + count, 0)
  if (more > 0) phrases.push(translate('agentPanel.steps.more', { count: more }))

  const last = lastOf(phrases)
  // Empty when there is a single phrase, which then stands alone without the joining text.
  const first = phrases.slice(0, -1).join(', ')
  const text = first ? translate('agentPanel.steps.both', { first, last }) : last
  return text.slice(0, 1).toLocaleUpperCase() + text.slice(1)
}
