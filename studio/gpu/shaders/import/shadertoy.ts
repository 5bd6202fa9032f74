/*
 * Takes a Shadertoy shader, as bare code or as the site's JSON, checks that it needs only one
 * Image pass, and plans its globals, mouse and channels. Unpacking comes first and yields the code
 * that is then tokenised for the check and the plan. The check gathers every issue it finds, while
 * unpacking stops at its first. The plan supplies only those inputs that the code uses.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { JsonLimits } from '@/assets/bounded-reading'
import { declarationQualifier, declaredTypeAndNames, statementText } from './glsl-source'
import { checkImportedCode, importIssue, unsupported } from './import-issues'
import { parseImportJson } from './import-json'
import { ImportedControls } from './imported-controls'
import type { GlslSource, ImportIssue, ImportPlan } from './records'

const CHANNELS = ['iChannel0', 'iChannel1', 'iChannel2', 'iChannel3'] as const

/** What the site gives every shader, beside its channels and the mouse. */
const GLOBALS: Readonly<Record<string, string>> = {
  iResolution: 'vec3 iResolution = vec3(fx_size, 1.0);',
  iTime: 'float iTime = fx_time;',
  iGlobalTime: 'float iGlobalTime = fx_time;',
  iTimeDelta: 'float iTimeDelta = 1.0 / fx_fps;',
  iFrame: 'int iFrame = fx_frame;',
  iFrameRate: 'float iFrameRate = fx_fps;',
  iDate: 'vec4 iDate = vec4(2000.0, 0.0, 1.0, fx_time);',
  iSampleRate: 'float iSampleRate = 44100.0;',
  iChannelTime: 'float iChannelTime[4] = float[4](fx_time, fx_time, fx_time, fx_time);',
  iChannelResolution:
    'vec3 iChannelResolution[4] = vec3[4](vec3(fx_size, 1.0), vec3(fx_size, 1.0), vec3(fx_size, 1.0), vec3(fx_size, 1.0));',
}

const OTHER_PASSES: Readonly<Record<string, string>> = { mainSound: 'sound', mainCubemap: 'cubemap' }
const OTHER_CHANNELS = /^(?:samplerCube|sampler3D|sampler2DArray|textureCube\w*|texture3D\w*)$/
/**
 * Matched against the whole type, so only these exact channel kinds are refused.
 */
const OTHER_INPUTS = /^(?:cubemap|volume|keyboard|mic|music|musicstream)$/
const EXPORT_LIMITS: JsonLimits = { maxLength: 262_144, maxDepth: 16, maxValues: 20_000 }

interface ShadertoyPaste {
  code: string
  name?: string
  description?: string
  author?: string
}

/** The Image pass itself, or the site's JSON around it. */
export function unpackShadertoyPaste(paste: string): ShadertoyPaste | ImportIssue {
  // Only a paste that begins with a brace or square bracket, after optional space, is read as
  // JSON.
  if (!/^\s*[[{]/.test(paste)) return { code: paste }
  let json: unknown
  try {
    json = parseImportJson(paste, EXPORT_LIMITS)
  } catch (error) {
    return importIssue('import_parse_error', (error as Error).message)
  }
  // Of a list only the first shader is taken, and the `Shader` wrapper around it may be there or
  // not.
  const listed = Array.isArray(json) ? json[0] : json
  const shader = isRecord(listed) && isRecord(listed.Shader) ? listed.Shader : listed
  const passes =
    isRecord(shader) && Array.isArray(shader.renderpass) ? shader.renderpass.filter(isRecord) : []
  const image = passes.find(({ type }) => type === 'image')
  // Malformed shapes need no errors of their own: a wrong value leaves the pass list empty or the
  // code without text, and both end here.
  if (!isRecord(shader) || typeof image?.code !== 'string') {
    return importIssue('import_parse_error', 'The JSON holds no Shadertoy Image pass.')
  }
  // A common pass is only shared code and can be joined in. Any other pass would have to be drawn
  // or played by itself.
  const other = passes.find(({ type }) => type !== 'image' && type !== 'common')
  if (other) {
    const message = `${other.name || other.type} is not supported: only the Image pass is imported.`
    // A buffer is named `multipass`, the same construct that a second mainImage gets in the check.
    return unsupported(message, other.type === 'buffer' ? 'multipass' : String(other.type))
  }
  const inputs = Array.isArray(image.inputs) ? image.inputs.filter(isRecord) : []
  // `ctype` wins over `type`. An input with neither becomes the text `undefined`, which matches no
  // refused kind.
  const foreign = inputs
    .map(({ ctype, type }) => String(ctype ?? type))
    .find((type) => OTHER_INPUTS.test(type))
  if (foreign) return unsupported(`${foreign} is not supported: channels are 2D layers.`, foreign)
  const info = isRecord(shader.info) ? shader.info : {}
  // Common code goes in front of the image code, since GLSL needs a function declared before it is
  // called.
  const common = passes.flatMap(({ type, code }) =>
    type === 'common' && typeof code === 'string' ? code : [],
  )
  const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)
  return {
    code: [...common, image.code].join('\n'),
    name: textOf(info.name),
    description: textOf(info.description),
    author: textOf(info.username),
  }
}

export function checkShadertoySource(source: GlslSource): ImportIssue[] {
  const { functions, tokens, uses, statements } = source
  const issues: ImportIssue[] = []
  // Functions that are only announced are left out, so a prototype of mainImage before its
  // definition is not taken for a second one.
  const defined = functions.filter(({ body }) => body >= 0)
  const [image, second] = defined.filter(({ name }) => name === 'mainImage')
  if (!image) {
    const message = 'A Shadertoy Image pass defines void mainImage(out vec4 fragColor, in vec2 fragCoord).'
    issues.push(importIssue('shader_missing_entry', message))
  }
  if (second) {
    const message =
      'mainImage is defined more than once: paste one Image pass (Buffer tabs are not supported yet).'
    issues.push(unsupported(message, 'multipass', tokens[second.at]))
  }
  for (const { name, at } of defined) {
    // The own-property test matters because the name comes from pasted code: a function called
    // `toString` would otherwise find an inherited member.
    const pass = Object.hasOwn(OTHER_PASSES, name) && OTHER_PASSES[name]
    const message = `${name} is not supported: only the Image pass is imported.`
    if (pass) issues.push(unsupported(message, pass, tokens[at]))
  }
  // One issue for each name, placed at its first use.
  for (const [name, [first]] of uses) {
    const message = `${name} is not supported: channels are 2D layers.`
    if (OTHER_CHANNELS.test(name)) issues.push(unsupported(message, name, first))
  }
  for (const statement of statements) {
    const found = declarationQualifier(source, statement)
    if (!found) continue
    const { qualifier, at } = found
    // The fallback holds one name instead of none. `every` is true for an empty list, so a uniform
    // whose names could not be read would otherwise be let through.
    const names = declaredTypeAndNames(source, statement, at)?.names ?? ['']
    const isOwn = (name: string) =>
      Object.hasOwn(GLOBALS, name) || name === 'iMouse' || CHANNELS.some((channel) => channel === name)
    // Declaring the site's own inputs again is allowed. Every name must be one of them: `uniform
    // float iTime;` passes, `uniform float iTime, speed;` does not.
    if (qualifier === 'uniform' && names.every(isOwn)) continue
    const message =
      qualifier === 'uniform'
        ? `${statementText(source, statement)}: a Shadertoy shader reads only Shadertoy's inputs.`
        : `${qualifier} declarations are not supported in a Shadertoy shader.`
    issues.push(unsupported(message, `${qualifier} declaration`, tokens[statement.start]))
  }
  return [...issues, ...checkImportedCode(source, ['gl_FragCoord'])]
}

export function planShadertoy({ uses }: GlslSource, kind: ImportPlan['kind']): ImportPlan {
  const controls = new ImportedControls()
  // Follows the order of the table, not that of first use, so the same inputs give the same
  // opening.
  const globals = Object.keys(GLOBALS).filter((name) => uses.has(name))
  // An effect's layer is `iChannel0` by name, not the first channel used: an effect that reads
  // only `iChannel1` gets one ordinary picture, labelled `Channel 1`. The ending sets alpha to
  // 1.0, in keeping with the opaque plan, whatever mainImage left there.
  return {
    kind,
    alpha: 'opaque',
    controls: uses.has('iMouse') ? [controls.mouse('iMouse', 'vec4')] : [],
    pictures: CHANNELS.filter((name) => uses.has(name)).map((name) =>
      kind === 'effect' && name === 'iChannel0'
        ? { name, input: null }
        : controls.picture(name, 'repeat', name.replace('iChannel', 'Channel ')),
    ),
    opening: globals.map((name) => GLOBALS[name]).join('\n'),
    ending: 'mainImage(fx_result, fx_coord.xy);\nfx_out = vec4(fx_result.rgb, 1.0);',
  }
}
