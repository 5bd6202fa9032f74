import { newId } from '@/base/ids'
import type { CustomShaderDefinition, ShaderOrigin } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { requestCachedDevice } from '../../device'
import { compileShaderEffect } from '../custom-shaders'
import { ShaderAdmission } from '../shader-admission'
import { importIssue, unsupported } from './import-issues'
import type { ImportIssue, ShaderImportCheck, ShaderImportRequest, ShaderImportResult } from './records'
import { ShaderTranslatorClient } from './shader-translator'
import type { TranslationFailure } from './translation'

const MAX_SOURCE = 262_144
/** What a project keeps of a text; a cut one could not be imported again. */
const MAX_KEPT_SOURCE = 65_536
const MAX_TRANSLATION = 262_144
/** Code from elsewhere can't be written anew to spend less. */
const LOOP_BUDGET = 65_536
const FAULT_LINE = /^ERROR: \d+:(\d+): '(.*?)' : (.*)$/gm

const translator = new ShaderTranslatorClient(
  () => new Worker(new URL('./shader-translator.worker.ts', import.meta.url), { type: 'module' }),
)

/** A shader of the project made of code from elsewhere. Its own code is fixed: to change it, import it again. */
export async function importShaderSource(request: ShaderImportRequest): Promise<ShaderImportResult> {
  const { dialect } = request
  if (request.source.length > MAX_SOURCE) {
    return refuse(importIssue('shader_too_large', `The code is longer than ${MAX_SOURCE} characters.`))
  }
  const translated = await translator.translate(request)
  if ('error' in translated) return refuse(...translationIssues(translated.error))
  const { code } = translated
  if ('issues' in code) return refuse(...code.issues)
  if (code.source.length > MAX_TRANSLATION) {
    const message = `Translated, it is ${code.source.length} characters; the limit is ${MAX_TRANSLATION}.`
    return refuse(importIssue('shader_too_large', message))
  }

  const { kind, alpha, controls, inputs, said } = code
  const { license, author, warnings } = code.credits
  const { url } = request
  const origin: ShaderOrigin = {
    dialect,
    license,
    ...(author && { author }),
    ...(url && { url }),
    ...(request.source.length <= MAX_KEPT_SOURCE && { originalSource: request.source }),
  }
  const definition = normalizeCustomShader({
    id: newId(),
    name: request.name || said.name || 'Imported shader',
    description: request.description || said.description || '',
    kind,
    form: 'module',
    source: code.source,
    space: 'display',
    alpha,
    controls,
    inputs,
    loopBudget: LOOP_BUDGET,
    origin,
  } satisfies CustomShaderDefinition)
  // The code reads its controls by their places: a project that dropped one would shift the others.
  if (definition?.controls.length !== controls.length) {
    return refuse(unsupported('An input has values that no control can have.', 'uniforms'))
  }
  const faults = compileShaderEffect(definition).custom.issues.filter(({ severity }) => severity === 'error')
  // The lines of the translated code say nothing to whoever pasted another.
  if (faults.length > 0) return refuse(...faults.map(({ code, message }) => importIssue(code, message)))
  return { ok: true, definition, report: { translateMs: translated.ms, warnings } }
}

/** The same, then a trial at the canvas size. */
export async function checkShaderImport(request: ShaderImportRequest): Promise<ShaderImportCheck> {
  const result = await importShaderSource(request)
  if (!result.ok) return { outcome: result, probe: null }
  const outcome = { ...result, issues: [] }
  const device = await requestCachedDevice()
  if (!device) return { outcome, probe: null }
  const { width, height } = request.canvas
  const shader = compileShaderEffect(result.definition)
  return { outcome, probe: await ShaderAdmission.forDevice(device).admit(shader, width, height, 'preview') }
}

/** What the translator says of a line is said of the pasted code's. */
function translationIssues({ kind, message, formatted }: TranslationFailure): ImportIssue[] {
  if (kind === 'timeout') return [importIssue('shader_too_complex', message)]
  if (kind !== 'parse') return [importIssue('import_unsupported', message)]
  const faults = new Map<string, ImportIssue>()
  for (const [, line = '', subject = '', fault = ''] of formatted.matchAll(FAULT_LINE)) {
    // Further faults of a line follow from its first.
    if (faults.has(line) || fault.startsWith('compilation terminated')) continue
    const name = subject.replace(/^fx_(?=tex)/, '').replace(/_own$/, '')
    const text = `${name && `${name}: `}${fault.trim()}`
    faults.set(line, importIssue('import_parse_error', text, { line: Number(line), column: 1 }))
  }
  return faults.size > 0 ? [...faults.values()] : [importIssue('import_parse_error', message)]
}

function refuse(...issues: ImportIssue[]): ShaderImportResult {
  return { ok: false, issues }
}
