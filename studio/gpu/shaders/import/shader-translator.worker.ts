/*
 * Answers each request by reading the pasted shader, translating its GLSL to WGSL and turning the
 * result into a module. Code that cannot be imported is still a successful answer, one that
 * carries issues. Faults that the translator reports become parse, validation or write failures,
 * and anything else thrown is a crash, upon which the client replaces this worker.
 */
import { workerScope } from '@/base/worker-scope'
import { importIssue } from './import-issues'
import { readShaderImport } from './read-import'
import { moduleFromTranslation } from './translated-code'
import {
  TRANSLATOR_STOPPED,
  type TranslationAnswer,
  type TranslationFailureKind,
  type TranslationRequest,
} from './translation'
import { loadGlslReader, loadWgslWriter } from './translator-modules'

const MAX_MESSAGE = 2000
const MAX_REPORT = 8000

/** What the translator has against the code; anything else that it throws may have hurt its memory. */
class ShaderTranslationError extends Error {
  constructor(
    readonly kind: Exclude<TranslationFailureKind, 'crash'>,
    readonly formatted: string,
  ) {
    super(firstFault(formatted))
    this.name = 'ShaderTranslationError'
  }
}

/**
 * Keeps the promise, not its result, so requests share one load. A failed load stays failed here,
 * but it is answered as a crash and the next worker starts afresh.
 */
let modules: ReturnType<typeof loadModules> | undefined

workerScope.addEventListener('message', async ({ data }: MessageEvent<TranslationRequest>) => {
  workerScope.postMessage(await answer(data))
})

async function answer({ id, pasted }: TranslationRequest): Promise<TranslationAnswer> {
  try {
    const read = readShaderImport(pasted)
    // Refused before the translator is loaded, hence the 0 ms.
    if ('issues' in read) return { id, ok: true, code: read, ms: 0 }
    const { glsl, ...shader } = read
    modules ??= loadModules()
    const { readGlsl, writeWgsl } = await modules
    // Started after the modules are there, so the time covers reading and writing but not loading.
    const startedAt = performance.now()
    const { result: program, report } = readGlsl(glsl)
    if (!program) throw new ShaderTranslationError('parse', report)
    const written = writeWgsl(program)
    // Any report refuses the shader, even beside a result. It is tested first so that its details
    // are not lost to the general message below.
    if (written.report.trim()) throw new ShaderTranslationError('validation', written.report)
    if (!written.result) throw new ShaderTranslationError('write', 'The shader has no WGSL form.')
    const ms = performance.now() - startedAt
    const module = moduleFromTranslation(written.result)
    const code =
      'source' in module
        ? { ...shader, ...module }
        : { issues: [importIssue('import_unsupported', module.error)] }
    return { id, ok: true, code, ms }
  } catch (error) {
    // An unexpected error shows the person only the general text; its own goes into `formatted`.
    const isOwn = error instanceof ShaderTranslationError
    return {
      id,
      ok: false,
      kind: isOwn ? error.kind : 'crash',
      message: (isOwn ? error.message : TRANSLATOR_STOPPED).slice(0, MAX_MESSAGE),
      formatted: (isOwn ? error.formatted : String(error)).slice(0, MAX_REPORT),
    }
  }
}

async function loadModules() {
  const [readGlsl, writeWgsl] = await Promise.all([loadGlslReader(), loadWgslWriter()])
  return { readGlsl, writeWgsl }
}

/** The line under the headline, without the word "error". */
function firstFault(report: string): string {
  // `Parse failed` followed by `error: unknown type` gives `unknown type`. A report with no other
  // line gives an empty message.
  const lines = report.split('\n').filter((line) => line.trim() && line.trim() !== 'Parse failed')
  return (lines[0] ?? '').replace(/^error: /i, '').trim()
}
