import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import type { PendingAgentRequest } from '@/conversation/records'
import { PendingRequestStore } from '@/conversation/requests/pending-request'
import { keepIntakeSource, readIntakeHandle, releaseIntakeSources } from '@/storage/library/intake-sources'
import { readCreationRecord, writeCreationRecord } from '@/storage/workspace/project-files'
import type { CreationRecord, PendingQuickTool } from '../records'
import { newCreationRecord, readStoredRecord } from './creation-record'
import { leavePendingQuickTool, pendingQuickToolOf } from './quick-tools'

type LeftFiles = Pick<PendingAgentRequest, 'source' | 'supporting' | 'intakeId' | 'request'>

const log = createLogger('KeptSetup')
/** Projects whose tool waits or works in this page: what their records say of it is for the next one. */
const toolsHere = new Set<string>()

/** Before the editor opens the project: from then on the page may be loaded anew. */
export async function keepLeftSetup(projectId: string, guard: EditGuard): Promise<void> {
  const { pending } = PendingRequestStore.getState()
  if (pending?.projectId === projectId) await keepSetup(pending, guard)
  else await keepToolAlone(projectId, pendingQuickToolOf(projectId), guard)
}

/** The record of a setup, with what of it lives in the page alone. */
export async function keepSetup(pending: PendingAgentRequest, guard: EditGuard): Promise<CreationRecord> {
  const { projectId, source, supporting, intakeId, request } = pending
  const record = readStoredRecord(await readCreationRecord(projectId)) ?? newCreationRecord(request)
  if (record.kept) return record
  const files = await Promise.all(
    [...(source ? [source] : []), ...supporting].map(async (file) => {
      const id = newId()
      if (!(file instanceof File)) {
        await keepIntakeSource(id, file, guard).catch((error) => log.warn('A file is not remembered', error))
      }
      return { id, name: file.name }
    }),
  )
  const kept = { files, hasSource: source !== null, intakeId, tool: pendingQuickToolOf(projectId) }
  await writeCreationRecord(projectId, { ...record, kept }, guard)
  return { ...record, kept }
}

/** Once everything is in only the quick tool is left to do, or nothing: also when the person goes on by hand. */
export async function keepToolAlone(
  projectId: string,
  tool: PendingQuickTool | null,
  guard: EditGuard,
): Promise<void> {
  const record = readStoredRecord(await readCreationRecord(projectId)) ?? newCreationRecord(null)
  const { kept, ...rest } = record
  if (tool) toolsHere.add(projectId)
  else if (!kept) return
  const left = tool ? { ...rest, kept: { files: [], hasSource: false, tool } } : rest
  await writeCreationRecord(projectId, left, guard)
  if (kept) await releaseIntakeSources(kept.files.map(({ id }) => id))
}

/** What an earlier page left to do for the project, or the names of the files that can't be found any more. */
export async function restoreKeptSetup(
  projectId: string,
  { kept, request }: CreationRecord,
  guard: EditGuard,
): Promise<LeftFiles | { lost: string[] } | null> {
  if (!kept) return null
  const { files, hasSource, intakeId, tool } = kept
  if (tool && files.length === 0) {
    if (toolsHere.has(projectId)) return null
    toolsHere.add(projectId)
    // Begun anew once only: if it is what ended the earlier page, the project still opens the next time.
    await keepToolAlone(projectId, null, guard)
    leavePendingQuickTool(projectId, tool)
    return null
  }
  const handles = await Promise.all(files.map(({ id }) => readIntakeHandle(id)))
  const found = handles.filter((handle) => handle !== null)
  if (found.length < files.length) {
    return { lost: files.filter((_file, index) => !handles[index]).map(({ name }) => name) }
  }
  if (tool) leavePendingQuickTool(projectId, tool)
  const [source = null, ...supporting] = hasSource ? found : [null, ...found]
  return { source, supporting: supporting as FileSystemFileHandle[], intakeId, request }
}
