/*
 * Applies a list of edits to a project through the document stores that loading fills. Each edit
 * has its references filled in from earlier results, is checked against the schema, and runs as a
 * history command on the timeline that holds the layers it names; its detail is then recorded for
 * the edits after it. The edits take no project as an argument, so loading must be over before the
 * first runs, and the answer is built after the last. An error ends the run with no answer.
 */
import { createLogger } from '@/base/logger'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { withComposition } from '@/document/core/snapshots'
import type { Composition } from '@/document/records'
import { ToolCallError } from '@/executor/core/errors'
import { type EngineEdit, editOpSchema, validate } from '../lib/contract'
import type { EditAnswer, ProjectInput, SentEdit } from '../records'
import { applyEdit } from './apply-edit'
import { editedProject, loadHarnessProject } from './load-project'
import { blameRequest } from './request-error'
import { type EditRecord, resolveResultReferences } from './result-references'

const log = createLogger('HarnessEdits')

/** Edits in order, as if made by hand. The first that fails fails them all. */
export async function applyEdits({
  ops,
  ...input
}: ProjectInput & { ops: readonly SentEdit[] }): Promise<EditAnswer> {
  const { project } = await loadHarnessProject(input)
  log.info('Headless edit starting', { operations: ops.length })
  const results = blameRequest(() => runEdits(ops))
  log.info('Headless edit complete', { operations: results.length })
  return { ok: true, project: editedProject(project), applied: results.length, results }
}

function runEdits(ops: readonly SentEdit[]): EditRecord[] {
  const callerIds = ops.flatMap(({ callerId }) => callerId || [])
  // Checked before any edit runs, since a second record under one name would replace the first and
  // turn later references to another result.
  if (new Set(callerIds).size < callerIds.length) throw new Error('Duplicate edit callerId')
  const records = new Map<string, EditRecord>()
  return ops.map(({ callerId, ...sent }, index) => {
    // References come first, so that the schema sees the values they stand for. The map holds
    // earlier edits only, so a reference can't point forward.
    const operation = validate(editOpSchema, resolveResultReferences(sent, records))
    const record = { ok: true, detail: blameEdit(operation, index, () => runEditOperation(operation)) }
    if (callerId) records.set(callerId, record)
    return record
  })
}

/** What refuses an edit for the agent's tools too does not say which edit it was. */
function blameEdit<Result>({ op }: EngineEdit, index: number, run: () => Result): Result {
  try {
    return run()
  } catch (error) {
    // Other errors pass through as they are; just those of the tools get the number, counted from
    // 1, and their hints.
    if (!(error instanceof ToolCallError)) throw error
    const hints = error.data?.errors?.flatMap(({ hint }) => hint ?? []) ?? []
    throw new Error(`Operation ${index + 1} (${op}): ${[error.message, ...hints].join(' ')}`)
  }
}

/** One edit, on the timeline that holds the layers it names. */
function runEditOperation(operation: EngineEdit): object {
  const groups = groupByTimeline(operation)
  if (groups.length > 1 && operation.op === 'removeItems') return removeEverywhere(operation.ids, groups)
  if (groups.length > 1) {
    const places = groups.map(({ ids, name }) => `${ids.map((id) => `"${id}"`).join(', ')} in ${name}`)
    throw new Error(
      `${operation.op} names layers on different timelines (${places.join('; ')}). An op edits one timeline: give each its own op.`,
    )
  }
  // No group means that the edit names no existing layer, as with addText, and it goes to the main
  // timeline.
  const { compositionId = null, name } = groups[0] ?? {}
  const detail = editTimeline(compositionId, operation)
  return compositionId === null ? detail : { ...detail, composition: name }
}

interface TimelineGroup {
  /** Null is the main timeline. */
  compositionId: string | null
  name: string
  ids: string[]
}

function editTimeline(compositionId: string | null, operation: EngineEdit): object {
  return runHistoryCommand(
    'HEADLESS_EDIT',
    () => withComposition(compositionId, () => applyEdit(operation)),
    { op: operation.op },
  )
}

/** The main timeline comes last, as its clips may play the others. */
function removeEverywhere(removed: string[], groups: readonly TimelineGroup[]): object {
  const inCompositions = groups.filter(({ compositionId }) => compositionId !== null)
  const inMain = groups.filter(({ compositionId }) => compositionId === null)
  for (const { compositionId, ids } of [...inCompositions, ...inMain]) {
    // Each timeline gets a history command of its own, so one removal can make several.
    editTimeline(compositionId, { op: 'removeItems', ids })
  }
  return { removed, compositions: inCompositions.map(({ name }) => name) }
}

function groupByTimeline(operation: EngineEdit): TimelineGroup[] {
  const { itemById } = ItemsStore.getState()
  const compositions = allCompositions()
  const groups = new Map<string | null, TimelineGroup>()
  for (const id of namedRecords(operation)) {
    const holds = ({ items, transitions = [] }: Composition) =>
      [...items, ...transitions].some((record) => record.id === id)
    // The main timeline is asked first. An id found nowhere counts as the main timeline's too, so
    // it is applyEdit that meets the unknown id and not this search.
    const holder = itemById.has(id) ? undefined : compositions.find(holds)
    const compositionId = holder?.id ?? null
    const group = groups.get(compositionId)
    if (group) group.ids.push(id)
    else {
      groups.set(compositionId, {
        compositionId,
        name: getTimelineForComposition(compositionId).name,
        ids: [id],
      })
    }
  }
  return [...groups.values()]
}

/** The layers of an edit, and the transition. New ones may bear an id too, which nothing holds yet. */
function namedRecords(operation: EngineEdit): string[] {
  // These carry the id that the new layer is to have; looking it up would send the edit to a
  // composition that happens to hold the same id.
  if (operation.op === 'addText' || operation.op === 'addItem') return []
  const fields: Partial<Record<string, unknown>> = operation
  const { ids = [], id, itemId, leftClipId, rightClipId, parentItemId } = fields
  const named = [...(ids as string[]), id, itemId, leftClipId, rightClipId, parentItemId]
  return named.filter((value) => typeof value === 'string')
}
