/*
 * Checks an ordinary GLSL fragment shader and plans how its uniforms and outputs are supplied.
 * Both exported functions read the declarations afresh: the check returns the issues found, while
 * the plan ignores them, so planning is meant for a source whose check came back empty. Uniforms
 * become frame values, pictures or controls by type and name, and outputs become zeroed globals.
 * The plan's opening and ending then wrap the pasted code.
 */
import { declarationQualifier, declaredTypeAndNames, statementText } from './glsl-source'
import { checkImportedCode, importIssue, unsupported } from './import-issues'
import { ImportedControls } from './imported-controls'
import type { GlslSource, ImportIssue, ImportPlan, TokenRange } from './records'
import { globalName } from './taken-names'

interface GlslUniform {
  statement: TokenRange
  type: string
  name: string
  line: number
  column: number
}

interface GlslDeclarations {
  uniforms: GlslUniform[]
  outputs: string[]
  issues: ImportIssue[]
}

/**
 * Each type here needs a branch in `planPlainGlsl`. One added only here would pass the check and
 * then be dropped from the plan without a word.
 */
const CONTROL_TYPES: ReadonlySet<string> = new Set([
  ...['float', 'int', 'bool', 'vec2', 'vec3', 'vec4', 'sampler2D'],
])

/** Values that pages give under many names, by type and the name without its prefix. */
const FRAME_VALUES: Readonly<Record<string, string>> = {
  'float time': 'fx_time',
  'float globaltime': 'fx_time',
  'float timedelta': '1.0 / fx_fps',
  'int frame': 'fx_frame',
  'float frame': 'float(fx_frame)',
  'vec2 resolution': 'fx_size',
  'vec3 resolution': 'vec3(fx_size, 1.0)',
}

export function checkPlainGlsl(source: GlslSource): ImportIssue[] {
  // A bare announcement of main has body -1 and does not count.
  const hasMain = source.functions.some(({ name, body }) => name === 'main' && body >= 0)
  return [
    ...(hasMain ? [] : [importIssue('shader_missing_entry', 'A GLSL fragment shader defines void main().')]),
    ...readGlslDeclarations(source).issues,
    ...checkImportedCode(source, ['gl_FragColor', 'gl_FragCoord']),
  ]
}

export function planPlainGlsl(source: GlslSource, kind: ImportPlan['kind']): ImportPlan {
  const { uniforms, outputs } = readGlslDeclarations(source)
  const plan: ImportPlan = { kind, alpha: 'straight', controls: [], pictures: [], opening: '', ending: '' }
  const controls = new ImportedControls()
  const globals = outputs.map((name) => `vec4 ${globalName(name)} = vec4(0.0);`)
  for (const { type, name } of uniforms) {
    // Takes off `u_`, or an `i` or `u` that a capital follows: `u_time`, `iTime` and `uTime` all
    // give `time`, while `uv` and `image` stay whole.
    const stem = name.replace(/^(?:u_|i(?=[A-Z])|u(?=[A-Z]))/, '').toLowerCase()
    // The type is part of the key: `vec2 u_resolution` becomes `fx_size`, but `int u_time` finds
    // nothing and falls through to a whole-number control.
    const frameValue = FRAME_VALUES[`${type} ${stem}`]
    if (frameValue) globals.push(`${type} ${globalName(name)} = ${frameValue};`)
    else if (type === 'sampler2D') {
      // In an effect the first sampler declared stands for the layer, so the order of declarations
      // matters.
      const isLayer = kind === 'effect' && plan.pictures.length === 0
      plan.pictures.push(isLayer ? { name, input: null } : controls.picture(name, 'clamp'))
    } else if (stem === 'mouse' && stem !== name && (type === 'vec2' || type === 'vec4')) {
      // Only a name that the stem changed gets here. A `vec2` called plainly `mouse` becomes a
      // point control below.
      plan.controls.push(controls.mouse(name, type))
    } else if (type === 'float') plan.controls.push(controls.number(name))
    else if (type === 'int') plan.controls.push(controls.whole(name))
    else if (type === 'bool') plan.controls.push(controls.checkbox(name, true))
    else if (type === 'vec2') plan.controls.push(controls.point(name))
    else if (type === 'vec3' || type === 'vec4') plan.controls.push(controls.color(name, type))
  }
  const [output] = outputs
  plan.opening = globals.join('\n')
  // With no declared output the colour is taken from `fx_result`; otherwise from the global made
  // for the first output.
  plan.ending = `fx_user_main();\nfx_out = ${output === undefined ? 'fx_result' : globalName(output)};`
  return plan
}

/**
 * Sorts qualified statements into uniforms, outputs and issues. Whatever no earlier branch
 * accepts, such as `uniform mat4 m;` or a declaration whose type could not be read, ends as an
 * issue in the last one.
 */
function readGlslDeclarations(source: GlslSource): GlslDeclarations {
  const found: GlslDeclarations = { uniforms: [], outputs: [], issues: [] }
  for (const statement of source.statements) {
    const storage = declarationQualifier(source, statement)
    if (!storage) continue
    const { qualifier, at } = storage
    const { line, column } = source.tokens[statement.start]!
    const place = { line, column }
    const declared = declaredTypeAndNames(source, statement, at)
    if (qualifier === 'in' || qualifier === 'varying' || qualifier === 'attribute') {
      const message = `${statementText(source, statement)}: values from a vertex shader are not supported.`
      found.issues.push(unsupported(message, 'vertex shader input', place))
    } else if (declared && qualifier === 'uniform' && CONTROL_TYPES.has(declared.type)) {
      const { type, names } = declared
      // `uniform float a, b;` gives two entries that share one statement and position.
      found.uniforms.push(...names.map((name) => ({ statement, type, name, ...place })))
    } else if (declared?.type === 'vec4' && qualifier === 'out') {
      found.outputs.push(...declared.names)
      // Counted after the whole statement is added, so `out vec4 a, b;` is refused just like two
      // separate statements, with one issue.
      if (found.outputs.length > 1) {
        const message = 'More than one output: a shader writes one colour.'
        found.issues.push(unsupported(message, 'multiple outputs', place))
      }
    } else {
      const message = `${statementText(source, statement)} cannot be imported (uniform blocks, arrays and other outputs are not supported).`
      found.issues.push(unsupported(message, `${qualifier} declaration`, place))
    }
  }
  return found
}
