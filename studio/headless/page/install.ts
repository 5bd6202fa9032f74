import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { z } from 'zod'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { bindHeadlessStorage } from '@/media/workers/headless-storage'
import { WorkspaceScopeClosedError } from '@/storage/session'
import { wireEdits } from '@/wire-edits'
import type { HarnessApi } from '../records'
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

/** What a schema refuses leaves the page as sentences. */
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
      return answer instanceof Promise ? answer.catch(throwPlainly) : answer
    } catch (error) {
      return throwPlainly(error)
    }
  }
}

function throwPlainly(error: unknown): never {
  if (error instanceof WorkspaceScopeClosedError) {
    throw new Error(MEDIUM_NOT_FOUND, { cause: error })
  }
  if (!(error instanceof z.core.$ZodError)) throw error
  const sentences = tellSchemaIssues(error.issues).map(({ message }) => message)
  throw new Error(sentences.join(' '), { cause: error })
}
