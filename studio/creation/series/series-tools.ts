/*
 * Turns the two series operations into a plan that can be shown before anything is written. The
 * store is loaded first and the series of the current project looked up, then the kind of
 * operation and the presence of a name select one of three planners. Each planner refuses bad
 * input while planning, and the plan it returns saves inside validate, while commit merely words
 * the outcome. Failures of the series code go through one shared refusal at the bottom, so that
 * planning and saving word them alike.
 */
import type { OrganizationOperation } from '@quobrix/agent-core/operations/library'
import { lastOf } from '@/base/known-entries'
import { refuseInvalid } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { checkNewSeriesName, makeSeriesFromVideo, updateSeriesStyle } from './make-series'
import { addSeriesRule, episodeOf, SeriesError, type SeriesRecord, seriesOfProject } from './series-record'
import { SeriesStore, saveSeriesRule } from './series-store'

type SaveSeries = Extract<OrganizationOperation, { type: 'save_series' }>
type RememberSeries = Extract<OrganizationOperation, { type: 'remember_series' }>

/** Series lie in the workspace: they are written once the person agrees, and no undo takes them back. */
export async function planSeriesOperation(
  operation: SaveSeries | RememberSeries,
  projectId: string,
  context: HandlerContext,
): Promise<ToolPlan> {
  // The series are read from the store's state below, so loading has to finish first. The wait may
  // outlast the context, hence the check straight after it.
  await SeriesStore.getState().load()
  context.assertCurrent()
  const own = seriesOfProject(projectId, SeriesStore.getState().series)
  if (operation.type === 'remember_series') return planRule(operation, projectId, own)
  // A name decides the case: with one, a new series is made even where the project already belongs
  // to one, as own is not handed over. Without one, or with an empty one, the existing series gets
  // a new style.
  return operation.name
    ? planNewSeries(operation.name, operation.rules, context)
    : planStyle(operation, own, context)
}

function planRule({ rule }: RememberSeries, projectId: string, series: SeriesRecord | null): ToolPlan {
  // A missing series yields a null episode, so the single check below covers both cases and
  // narrows series as well.
  const episode = series && episodeOf(series, projectId)
  if (!episode) {
    return refuseInvalid(
      'This project is not an episode of a series, so there is nothing to remember it for.',
    )
  }
  const { id: seriesId, name } = series
  // Trial run on the loaded record: a rule that the series refuses fails here, before approval is
  // asked. The result serves just to read the wording of the added rule, which is taken from the
  // end of the list.
  const { text } = lastOf(
    refusing('The rule', () => addSeriesRule(series, rule, Date.now(), episode.number)).rules,
  )
  return {
    summary: `Remember for "${name}": ${text}`,
    details: [
      fact('rule', `Adds this rule to the series "${name}". Every later episode is made by it.`, {
        name,
        text,
      }),
      'Episodes already made are not changed. The rule can be edited or removed on the series page.',
    ],
    requiresExplicitApproval: true,
    isLasting: true,
    // The real save starts again from the project and the raw rule, not from the trial result
    // above.
    validate: () => saveSeriesRule(projectId, rule).catch((error: unknown) => refuse('The rule', error)),
    commit: () => ({
      summary: `"${name}" now keeps the rule: ${text}. Later episodes follow it.`,
      data: { seriesId, timelineChanged: false },
    }),
  }
}

async function planNewSeries(
  name: string,
  rules: string | undefined,
  { signal }: HandlerContext,
): Promise<ToolPlan> {
  // Checked while planning, so that an unusable name is refused before there is a plan to agree
  // to.
  const refusal = await checkNewSeriesName(name)
  if (refusal) refuseInvalid(refusal.message)
  // Shared by the two closures below: validate fills it and commit reports it, so validate has to
  // finish first.
  let seriesId = ''
  return {
    summary: `Save this video as the series "${name}"`,
    details: [
      'Keeps its look, sound and flow, and its graphics to read, as a series of this workspace. New episodes are made in it.',
      'The project is not changed. It becomes the first episode.',
    ],
    isLasting: true,
    async validate() {
      const made = makeSeriesFromVideo({ name, rules }, { signal })
      // The catch handler throws, so the id is assigned only when the series was made.
      seriesId = (await made.catch((error: unknown) => refuse('The series', error))).record.id
    },
    commit: () => ({
      summary: `Saved the series "${name}". The person starts its next episode on the series page.`,
      data: { seriesId, timelineChanged: false },
    }),
  }
}

function planStyle({ rules }: SaveSeries, series: SeriesRecord | null, { signal }: HandlerContext): ToolPlan {
  if (!series) return refuseInvalid('This project is not an episode of a series. Name the new series.')
  // Rules are turned down instead of being dropped silently, since this plan changes nothing but
  // the style.
  if (rules) refuseInvalid('Rules go with a new series. Add one to this series with quobrix series remember.')
  const { id: seriesId, name } = series
  return {
    summary: `Give the series "${name}" the style of this video`,
    details: [
      fact('name', 'New episodes follow the look, sound and flow of this video from now on.', { name }),
      'Episodes already made are not changed, nor are the rules of the series.',
    ],
    isLasting: true,
    async validate() {
      await updateSeriesStyle(seriesId, { signal }).catch((error: unknown) => refuse('The style', error))
    },
    commit: () => ({
      summary: `New episodes of "${name}" follow this video.`,
      data: { seriesId, timelineChanged: false },
    }),
  }
}

/**
 * Covers synchronous work only; a rejected promise would slip past this try, which is why the
 * saves attach refuse through catch.
 */
function refusing<Result>(subject: string, run: () => Result): Result {
  try {
    return run()
  } catch (error) {
    return refuse(subject, error)
  }
}

/** What the series itself refuses is worded already. */
function refuse(subject: string, error: unknown): never {
  // With 'The rule' and a message "Too long." this reads "The rule was not kept. Too long." Any
  // other error is passed on unchanged, so unexpected failures are not presented as refusals.
  if (error instanceof SeriesError) refuseInvalid(`${subject} was not kept. ${error.message}`)
  throw error
}
