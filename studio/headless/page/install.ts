import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { z } from 'zod'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { WorkspaceScopeClosedError } from '@/storage/session'
import { wireEdits } from '@/wire-edits'
import type { HarnessApi, Refusal } from '../records'
import { harnessMethods, loadDrawing } from './methods'
import { wireServedMedia } from './served-media'

const MEDIUM_NOT_FOUND =
  'A medium of the project was not found. Name the folder it was imported into with --workspace.'

/** Until a page that nobody calls gets ready to draw. */
const IDLE_MS = 500

const log = createLogger('Harness')

/** Puts `window.quobrix` in place: from then on the engine calls. */
export function installHarness(): void {
  wireEdits()
  wireServedMedia()
  bindHeadlessStorage(newId())
  window.quobrix = withPlainFailures(harnessMethods)
  setTimeout(loadDrawing, IDLE_MS)
  log.info('Headless harness ready')
}

/** What a schema refuses leaves the page as sentences, and a missing medium as a refusal. */
export function withPlainFailures(methods: HarnessApi): HarnessApi {
  const entries = Object.entries(methods).map(([name, member]) => [
    name,
    typeof member === 'function' ? wrapMethod(member as Method) : member,
  ])
  return Object.fromEntries(entries) as HarnessApi
}

type Method = (...input: unknown[]) => unknown

function wrapMethod(method: Method): Method {
  return (...input) => {
    try {
      const answer = method(...input)
      return answer instanceof Promise ? answer.catch(refuseMissingMedium) : answer
    } catch (error) {
      return throwPlainly(error)
    }
  }
}

/** The page has no workspace: whoever looks for one misses a medium that did not come with the call. */
function refuseMissingMedium(error: unknown): Refusal {
  if (!(error instanceof WorkspaceScopeClosedError)) return throwPlainly(error)
  return { ok: false, code: 'not_found', message: MEDIUM_NOT_FOUND }
}

function throwPlainly(error: unknown): never {
  if (!(error instanceof z.core.$ZodError)) throw error
  const sentences = tellSchemaIssues(error.issues).map(({ message }) => message)
  throw new Error(sentences.join(' '), { cause: error })
}
