import type { ShaderControl } from '@/document/records'
import { BINDING } from '../shader-bindings'
import { closingIndex, isMember } from '../token-search'
import { layoutControls, uniformBlockSize } from '../uniform-block'
import { WGSL_BUILT_INS } from '../wgsl-names'
import { controlReadExpression } from './control-names'
import { declarationQualifier } from './glsl-source'
import type { GlslSource, ImportPlan } from './records'
import { SourceRewriter } from './source-rewriter'
import { globalName, isTakenWord, ownName } from './taken-names'

/** Reads a picture with its first line at the bottom, as GLSL counts; there are no smaller copies of it. */
const SAMPLING = `
vec4 fx_texture(texture2D t, sampler s, vec2 p) {
  return textureLod(sampler2D(t, s), vec2(p.x, 1.0 - p.y), 0.0);
}
vec4 fx_texture(texture2D t, sampler s, vec2 p, float bias) { return fx_texture(t, s, p); }
vec4 fx_textureGrad(texture2D t, sampler s, vec2 p, vec2 dx, vec2 dy) { return fx_texture(t, s, p); }
ivec2 fx_textureSize(texture2D t, sampler s, int lod) { return textureSize(sampler2D(t, s), 0); }
vec4 fx_texelFetch(texture2D t, sampler s, ivec2 p, int lod) {
  return texelFetch(sampler2D(t, s), ivec2(p.x, fx_textureSize(t, s, 0).y - 1 - p.y), 0);
}
`

const SAMPLING_CALLS: Readonly<Record<string, string>> = {
  texture: 'fx_texture',
  texture2D: 'fx_texture',
  textureLod: 'fx_texture',
  texture2DLod: 'fx_texture',
  texture2DLodEXT: 'fx_texture',
  textureGrad: 'fx_textureGrad',
  texture2DGradEXT: 'fx_textureGrad',
  texelFetch: 'fx_texelFetch',
  textureSize: 'fx_textureSize',
}

/** The frame's values, in the order of the engine's block. */
const FRAME = `
vec2 fx_size = fx_u[0].xy;
float fx_time = fx_u[1].x;
float fx_fps = fx_u[1].z;
int fx_frame = int(round(fx_u[1].x * fx_u[1].z));
vec4 fx_coord = vec4(gl_FragCoord.x, fx_u[0].y - gl_FragCoord.y, gl_FragCoord.zw);
vec4 fx_result = vec4(0.0);
`

/** Functions of GLSL for any number of components, by how many values they take. */
const BUILT_INS_BY_VALUES: readonly ReadonlySet<string>[] = [
  '',
  `abs acos acosh asin asinh atan atanh ceil cos cosh degrees exp exp2 floor fract inversesqrt length log log2
  normalize radians round roundEven sign sin sinh sqrt tan tanh trunc`,
  'atan cross distance dot max min mod pow reflect step',
  'clamp faceforward fma mix refract smoothstep',
].map((names) => new Set(names.split(/\s+/)))

const DROPPED_DIRECTIVES: ReadonlySet<string> = new Set(['version', 'extension', 'pragma', 'line'])

/** The whole program for the translator; its messages count the lines of the pasted code. */
export function writeGlslProgram(source: GlslSource, plan: ImportPlan): string {
  const controls: readonly ShaderControl[] = plan.controls.map(({ control }) => control)
  const layout = layoutControls(controls)
  const vectors = uniformBlockSize(layout) / 16
  const resource = (binding: number, declaration: string) =>
    `layout(set = 0, binding = ${binding}) uniform ${declaration};`
  const inputs = plan.pictures.filter(({ input }) => input)
  return [
    '#version 450',
    resource(2, `fx_block { vec4 fx_u[${vectors}]; }`),
    'layout(location = 0) out vec4 fx_out;',
    ...plan.pictures.flatMap((picture) => {
      const index = inputs.indexOf(picture)
      const [texture, sampler] =
        index < 0 ? ['fx_layer', 'fx_sampler'] : [`fx_input_${index}`, `fx_wrap_${index}`]
      return [
        resource(index < 0 ? BINDING.source : BINDING.inputs + index, `texture2D ${texture}`),
        resource(index < 0 ? BINDING.sampler : BINDING.inputSamplers + index, `sampler ${sampler}`),
        `#define ${globalName(picture.name)} ${texture}, ${sampler}`,
      ]
    }),
    SAMPLING,
    FRAME,
    ...plan.controls.map(({ control, declare }) => declare(controlReadExpression(layout, control.name))),
    plan.opening,
    '#line 1',
    rewriteCode(source, plan),
    `void main() {\n${plan.ending}\n}`,
  ].join('\n')
}

function rewriteCode(source: GlslSource, { controls, pictures }: ImportPlan): string {
  const { tokens, directives, statements } = source
  const rewriter = new SourceRewriter(source)
  const globals = [...controls.map(({ code }) => code), ...pictures.map(({ name }) => name)]
  const variables = new Set([...globals, ...declaredVariables(source)])
  const replaced = replacedBuiltIns(source)
  tokens.forEach((token, at) => {
    const { text, kind } = token
    if (kind !== 'ident') return
    const isCall = tokens[at + 1]?.text === '('
    const isVariable = variables.has(text) && !isCall
    const isTaken = isCall ? replaced.has(text) : isVariable && WGSL_BUILT_INS.has(text)
    if (isTakenWord(text) || isTaken) rewriter.replace(token, ownName(text))
    else if (isMember(tokens, at)) return
    else if (text === 'main') rewriter.replace(token, 'fx_user_main')
    else if (text === 'gl_FragCoord') rewriter.replace(token, 'fx_coord')
    else if (text === 'gl_FragColor') rewriter.replace(token, 'fx_result')
    else if (Object.hasOwn(SAMPLING_CALLS, text)) rewriter.replace(token, SAMPLING_CALLS[text]!)
  })
  passPicturesInPairs(source, rewriter)
  for (const { name, offset, end } of directives) {
    if (DROPPED_DIRECTIVES.has(name)) rewriter.blankRange(offset, end)
  }
  for (const statement of statements) {
    // What the page would give is declared around the code.
    if (declarationQualifier(source, statement)) rewriter.blankTokens(statement.start, statement.end)
  }
  return rewriter.apply()
}

/** The translator's code has pictures and samplers apart, so a function takes both. */
function passPicturesInPairs({ tokens, functions }: GlslSource, rewriter: SourceRewriter): void {
  for (const { params, body } of functions) {
    for (const { start, end } of params) {
      const type = tokens.slice(start, end).find(({ text }) => text === 'sampler2D')
      if (!type) continue
      const name = tokens[end - 1]!
      if (name === type) {
        rewriter.replace(type, 'texture2D, sampler')
        continue
      }
      const pair = [`${name.text}_picture`, `${name.text}_sampler`]
      rewriter.replace(type, 'texture2D')
      rewriter.replace(name, pair.join(', sampler '))
      const close = body < 0 ? body : closingIndex(tokens, body)
      for (let at = body; at < close; at++) {
        if (tokens[at]!.text === name.text && !isMember(tokens, at)) {
          rewriter.replace(tokens[at]!, pair.join(', '))
        }
      }
    }
  }
}

/** What the code writes anew for the same kinds of values; old GLSL lacked some of them. */
function replacedBuiltIns({ tokens, functions }: GlslSource): Set<string> {
  const replaced = functions.filter(({ name, params }) => {
    const types = params.map(({ start, end }) =>
      tokens.slice(start, end).find(({ text }) => /^(float|vec\d)$/.test(text)),
    )
    return BUILT_INS_BY_VALUES[params.length]?.has(name) && types.every(Boolean)
  })
  return new Set(replaced.map(({ name }) => name))
}

/** Those called like a function of WGSL would stand in its way. */
function declaredVariables({ tokens }: GlslSource): string[] {
  return tokens.flatMap(({ text }, at) => {
    const before = tokens[at - 1]
    const isDeclared = before?.kind === 'ident' && /^[=;,)[]$/.test(tokens[at + 1]?.text ?? '')
    const isType = /^(?:bool|[iu]?vec\d|mat\d)/.test(text)
    return isDeclared && !isType && before.text !== 'return' ? [text] : []
  })
}
