/*
 * Turns a pasted shader of any dialect into complete GLSL, its settings and inputs, and its
 * credits. The paste is unpacked, read into tokens, checked and planned, and only then written
 * out. Each stage returns either its result or issues, and the first stage that fails ends the
 * import. Only the checking and planning differ by dialect.
 */
import type { CustomShaderDefinition, ShaderControl, ShaderInput } from '@/document/records'
import { writeGlslProgram } from './glsl-program'
import { readGlslSource } from './glsl-source'
import { unsupported } from './import-issues'
import { checkIsfHeader, checkIsfSource, planIsf, readIsfHeader } from './isf'
import { resolveImportLicence } from './licence'
import { checkPlainGlsl, planPlainGlsl } from './plain-glsl'
import type { GlslSource, ImportIssue, ImportPlan, LicenceWarning, ShaderImportRequest } from './records'
import { checkShadertoySource, planShadertoy, unpackShadertoyPaste } from './shadertoy'

interface Described {
  name?: string
  description?: string
  author?: string
  license?: string
}

/** All that a shader takes from pasted code, but for its translation. */
export interface ReadImport {
  glsl: string
  kind: ImportPlan['kind']
  alpha: CustomShaderDefinition['alpha']
  controls: ShaderControl[]
  inputs: ShaderInput[]
  /** What the file says of itself. */
  said: Described
  credits: { license: string; author?: string; warnings: LicenceWarning[] }
}

const MAX_CONTROLS = 32
const MAX_INPUTS = 8

export function readShaderImport(request: ShaderImportRequest): ReadImport | { issues: ImportIssue[] } {
  const { dialect } = request
  const paste = dialect === 'shadertoy' ? unpackShadertoyPaste(request.source) : { code: request.source }
  // Stages that can fail return a lone issue in place of their result, and the `severity` key
  // tells the two apart.
  if ('severity' in paste) return { issues: [paste] }
  const source = readGlslSource(paste.code)
  if ('severity' in source) return { issues: [source] }
  const planned = planImport(source, request)
  if ('issues' in planned) return planned
  const { plan } = planned
  // Takes the code out, so that `said` holds only what the paste tells about itself.
  const { code: _code, ...fromPaste } = paste
  const said: Described = { ...fromPaste, ...planned.said }
  return {
    glsl: writeGlslProgram(source, plan),
    kind: plan.kind,
    alpha: plan.alpha,
    said,
    controls: plan.controls.map(({ control }) => control),
    inputs: plan.pictures.flatMap(({ input }) => input ?? []),
    credits: resolveImportLicence(dialect, source, request, said),
  }
}

/**
 * Without a stated kind the shader is a generator, so none of its pictures is treated as the
 * layer.
 */
function planImport(
  source: GlslSource,
  { dialect, kind = 'generator' }: ShaderImportRequest,
): { plan: ImportPlan; said?: Described } | { issues: ImportIssue[] } {
  const planned = dialect === 'isf' ? planIsfImport(source) : undefined
  if (planned && 'issues' in planned) return planned
  // ISF needs no check here, since `planIsfImport` has already returned any issues of its own.
  const issues =
    dialect === 'shadertoy' ? checkShadertoySource(source) : dialect === 'glsl' ? checkPlainGlsl(source) : []
  // The GLSL and Shadertoy planners run only after this point, because they do not report what the
  // checks refuse.
  if (issues.length > 0) return { issues }
  const { plan, said } = planned ?? {
    plan: dialect === 'shadertoy' ? planShadertoy(source, kind) : planPlainGlsl(source, kind),
    said: undefined,
  }
  // The layer has a null input and takes no place among the inputs: nine pictures with the layer
  // among them count as 8, which still passes.
  const inputs = plan.pictures.filter(({ input }) => input).length
  if (plan.controls.length > MAX_CONTROLS || inputs > MAX_INPUTS) {
    const message = `It has ${plan.controls.length} settings and ${inputs} inputs; a shader has at most ${MAX_CONTROLS} and ${MAX_INPUTS}.`
    return { issues: [unsupported(message, 'uniforms')] }
  }
  return { plan, said }
}

function planIsfImport(
  source: GlslSource,
): { plan: ImportPlan; said: Described } | { issues: ImportIssue[] } {
  const header = readIsfHeader(source)
  if ('severity' in header) return { issues: [header] }
  // Header, source and plan are all examined before returning, so that one attempt shows every
  // issue they find.
  const issues = [...checkIsfHeader(header), ...checkIsfSource(source)]
  const plan = planIsf(header, source)
  if ('severity' in plan) issues.push(plan)
  // A failed plan has already added its issue; testing it again narrows the type for the lines
  // below.
  if (issues.length > 0 || 'severity' in plan) return { issues }
  const textOf = (key: string) => {
    // A value that is not text, or is blank, counts as absent.
    const value = header.json[key]
    return typeof value === 'string' && value.trim() ? value : undefined
  }
  // Credits often begin with the word itself: `by someone` becomes `someone`.
  const author = textOf('CREDIT')?.replace(/^\s*by\s+/i, '')
  return { plan, said: { description: textOf('DESCRIPTION'), license: textOf('LICENSE'), author } }
}
