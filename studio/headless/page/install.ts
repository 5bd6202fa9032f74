import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { z } from 'zod'
import '@/locales/speak-english'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { MediaImportError } from '@/storage/library/import-errors'
import { WorkspaceScopeClosedError } from '@/storage/session'
import { wireEdits } from '@/wire-edits'
import type { EngineRefusal, FailureCode } from '../records'
import { getReadyAhead, harnessMethods } from './methods'
import { RequestError } from './request-error'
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
  window.quobrix = withRefusals(harnessMethods)
  setTimeout(getReadyAhead, IDLE_MS)
  log.info('Headless harness ready')
}

/** What the caller can mend is answered as a refusal; faults of the page are thrown. */
export function withRefusals<Methods extends object>(methods: Methods): Methods {
  const entries = Object.entries(methods).map(([name, member]) => [
    name,
    typeof member === 'function' ? wrapMethod(member as Method) : member,
  ])
  return Object.fromEntries(entries) as Methods
}

type Method = (...input: unknown[]) => unknown

function wrapMethod(method: Method): Method {
  return (...input) => {
    try {
      const answer = method(...input)
      return answer instanceof Promise ? answer.catch(refusalOf) : answer
    } catch (error) {
      return refusalOf(error)
    }
  }
}

function refusalOf(error: unknown): EngineRefusal {
  // The page has no workspace: whoever looks for one misses a medium that did not come with the call.
  if (error instanceof WorkspaceScopeClosedError) return refusal('not_found', MEDIUM_NOT_FOUND)
  if (error instanceof z.core.$ZodError) {
    const sentences = tellSchemaIssues(error.issues).map(({ message }) => message)
    return refusal('invalid_input', sentences.join(' '))
  }
  if (error instanceof RequestError || error instanceof MediaImportError) {
    return refusal('invalid_input', error.message)
  }
  throw error
}

function refusal(code: FailureCode, message: string): EngineRefusal {
  return { ok: false, code, message }
}
