/*
 * Pins down what the shader guard accepts and how it words its refusals. The tests go from the
 * tokenizer to whole functions, then to lists of passes, the memory of workgroups and complete
 * modules. Most cases go through one helper that flattens each issue to a line of text with its
 * code and place, so the expected strings fix the position as well as the message.
 */
import { describe, expect, it } from 'vitest'
import type { ShaderPass } from '@/document/records'
import { moduleUniformArraySize } from './module-rules'
import { checkWorkgroupMemory } from './pass-rules'
import { checkPassList, checkShaderFunction, checkShaderModule, tokenizeShader } from './shader-guard'

/**
 * The smallest effect that passes. Cases add it to their own code so that a lack of shade() is not
 * reported as well.
 */
const ENTRY = 'fn shade() -> vec4f { return source(fx.uv); }'

/** As `code line:column message`. */
function faults(source: string, passes?: ShaderPass[], kind: 'effect' | 'transition' = 'effect'): string[] {
  return checkShaderFunction(source, { kind, passes }).map(
    ({ code, line, column, message }) => `${code} ${line}:${column} ${message}`,
  )
}

it('reads words, numbers, comments within comments and line breaks of every kind', () => {
  const { tokens } = tokenizeShader('a\r\n/* /* b\n */ */ >>.5f // c\n0x1Fu->1e-3')
  expect(tokens.map(({ text, line, column }) => [text, line, column])).toEqual([
    ['a', 1, 1],
    ['>>', 3, 8],
    ['.5f', 3, 10],
    ['0x1Fu', 4, 1],
    ['->', 4, 6],
    ['1e-3', 4, 8],
  ])
  // The one closing mark ends the inner comment only, and the fault points to where the outer one
  // opened.
  expect(tokenizeShader('x /* /* */').error).toEqual({
    message: 'A block comment is never closed.',
    line: 1,
    column: 3,
  })
  expect(tokenizeShader('x\n#').error).toMatchObject({ message: 'Unexpected character "#".', line: 2 })
})

it.each([
  ['foreign space', '\n\nlet a =\u00a01;', 'shader_invalid_character 3:8 Character U+00A0'],
  ['picture', '// \u{1f600}', 'shader_invalid_character 1:4 Character U+1F600'],
  ['lone carriage return', 'a\rb', 'shader_invalid_character 1:2 Character U+000D'],
  ['open comment', '/* open', 'shader_compile_error 1:1 A block comment is never closed.'],
  [
    'length',
    ' '.repeat(70_000),
    'shader_too_large undefined:undefined The shader is 70000 characters on 1 lines',
  ],
])('stops at text that cannot be read: %s', (_, source, fault) => {
  // Exactly one fault: nothing else is checked in text that cannot be read. The fault for length
  // concerns the whole source and has no place, hence undefined in its expected text.
  const found = faults(source)
  expect(found).toHaveLength(1)
  expect(found[0]).toContain(fault)
})

describe('what user code may not do', () => {
  // In the nesting case the function's own body is the first block, so the brace at column 41 is
  // the 33rd to open. In the array cases sizes multiply through aliases and structs, even those
  // declared further down: 900 times 8 gives 7200.
  it.each([
    ['@compute @workgroup_size(1) fn go() {}', 'shader_forbidden_construct 1:1 @compute is not allowed'],
    ['enable f16;', 'shader_forbidden_construct 1:1 The enable directive is not allowed.'],
    ['override depth = 1.0;', 'shader_forbidden_construct 1:1 override constants'],
    ['var<storage> all: array<u32, 4>;', 'shader_forbidden_construct 1:1 storage memory is not allowed'],
    [
      'var<workgroup> row: f32;',
      'shader_forbidden_construct 1:1 Workgroup memory belongs to compute passes.',
    ],
    ['fn a(t: texture_2d<f32>) {}', 'shader_forbidden_construct 1:9 Textures and samplers are generated'],
    ['fn a() { let b = fx_source; }', 'shader_reserved_name 1:18 fx_source is internal to the engine'],
    ['fn fx_budget() {}', 'shader_reserved_name 1:4 Names starting fx are reserved'],
    ['fn clamp() {}', 'shader_reserved_name 1:4 clamp is a WGSL built-in'],
    ['var<private> source: f32;', 'shader_reserved_name 1:14 source is generated around shade()'],
    ['fn a() { var b: array<f32>; }', 'shader_too_complex 1:17 Arrays need a fixed size: array<T, N>.'],
    ['const a = array<array<f32,900>,8>();', 'shader_too_complex 1:11 An array of 7200 elements'],
    [
      'alias Row = array<f32,900>;\nvar<private> a: array<Row,8>;',
      'too_complex 2:17 An array of 7200 elements',
    ],
    [
      'var<private> a: array<Row,8>;\nstruct Row { tint: vec4f, cells: Cells }\nalias Cells = array<f32,900>;',
      'too_complex 1:17 An array of 7200 elements',
    ],
    [
      `alias Row = array<f32,4000>;\n${'var<private> a: Row;'.repeat(3)}fn a() { var b = Row(); var c = Row(); }`,
      'Arrays hold 24000 elements in all',
    ],
    [`fn a() { ${'{'.repeat(33)}${'}'.repeat(33)} }`, 'shader_too_complex 1:41 Blocks nest deeper than 32'],
  ])('refuses %s', (code, fault) => {
    // The code stands before the entry, so expected lines and columns count from its own start.
    expect(faults(`${code}\n${ENTRY}`).join('\n')).toContain(fault)
  })

  it('takes ordinary code, with members and parameters of any name', () => {
    // Members and parameters may share names with built-ins and generated functions, which
    // top-level declarations may not. Node contains itself, so following types must come to an
    // end, and the `>=` after the array type closes a template and then assigns.
    const code = `struct Dot { @align(16) source: vec2f, clamp: f32 }
struct Node { next: Node, dots: array<Dot, 4000> }
const weights: array<f32,3>=array<f32,3>(0.25, 0.5, 0.25);
fn ring(distance: f32) -> f32 { return fx_noise(vec2f(distance)) * weights[1]; }
fn shade() -> vec4<f32> { return params.tint * ring(fx.time); }`
    expect(faults(code)).toEqual([])
  })

  it('counts functions and the calls that are left once all are written out', () => {
    const many = Array.from({ length: 64 }, (_, index) => `fn g${index}() {}`).join('\n')
    expect(faults(`${many}\n${ENTRY}`)).toEqual([
      'shader_too_complex 65:1 The shader declares 65 functions; the limit is 64.',
    ])
    // Each function calls the next one twice: f9 makes 2 calls, f8 makes 2 + 2 × 2 = 6, and so on
    // up to 2046 for f0. The last function calls itself, which must not send the count round
    // forever.
    const doubling = Array.from(
      { length: 10 },
      (_, index) => `fn f${index}() { f${index + 1}(); f${index + 1}(); }`,
    )
    expect(faults([...doubling, 'fn f10() { f10(); }', ENTRY].join('\n'))[0]).toContain('makes 2046 calls')
  })

  it('warns of hashes by sine', () => {
    const hash = (code: string) =>
      checkShaderFunction(`${ENTRY} fn h(p: f32) -> f32 { return ${code}; }`, { kind: 'effect' })
    // The sine counts at any depth inside the parentheses of fract, but not beside them, as the
    // next case shows.
    expect(hash('fract((1.0 + sin(p)) * 9.0)')).toMatchObject([
      { severity: 'warning', code: 'shader_lint_sin_hash' },
    ])
    expect(hash('fract(p) + sin(p)')).toEqual([])
  })
})

it.each([
  ['fn other() {}', 'effect', 'The shader must define fn shade() -> vec4f.'],
  ['fn shade(x: f32) -> vec4f { return vec4f(x); }', 'effect', 'shade must be declared exactly as'],
  [ENTRY, 'transition', 'The shader must define fn transition() -> vec4f.'],
] as const)('wants the entry of its kind: %s', (source, kind, message) => {
  expect(faults(source, undefined, kind)).toEqual([expect.stringContaining(message)])
})

describe('passes', () => {
  const first: ShaderPass = { name: 'first', kind: 'fragment' }
  const second: ShaderPass = { name: 'second', kind: 'compute' }

  it('checks the list', () => {
    const list = (passes: object[], kind = 'effect') =>
      checkPassList(kind, passes as ShaderPass[]).map(({ pointer, message }) => `${pointer} ${message}`)
    expect(list([first], 'transition')).toEqual(['/passes Only effect and generator shaders have passes.'])
    // Only the number of passes is reported here, although all five share a name.
    expect(list(Array(5).fill(first))).toEqual(['/passes A shader has 1 to 4 passes; this one has 5.'])
    // Pointers count from 0, and the first use of a name is not at fault. A region of 4 by 8
    // covers 32 texels, half of what is needed.
    expect(list([first, { ...first, scale: 0.5 }, { ...second, region: [4, 8] }, first])).toEqual([
      '/passes/1/name first is used twice.',
      '/passes/2 region must cover at least 64 texels, one for each invocation of a workgroup.',
      '/passes/3/name first is used twice.',
    ])
    // The same scale passes in the list above, where another pass follows; alone, this pass is the
    // last.
    expect(list([{ ...first, scale: 0.5 }])[0]).toContain('The last pass is the layer itself')
    expect(list([{ ...first, name: 'blur_size' }])[0]).toContain('may not end in _load or _size')
  })

  it('lets each read only what ran before it, also through helpers', () => {
    // The body becomes that of the compute pass second, and the helper is an ordinary function
    // beside both passes.
    const check = (body: string, helper = '') =>
      faults(`fn first() -> vec4f { return vec4f(1.0); } fn second() { ${body} } ${helper}`, [first, second])
    expect(check('store(fx.px, pass_first_load(fx.px));')).toEqual([])
    // The forbidden read sits in peek(), yet the fault names the pass that reaches it.
    expect(check('store(fx.px, peek());', 'fn peek() -> vec4f { return pass_second(fx.uv); }')).toEqual([
      expect.stringContaining('The pass second reads pass_second, its own result'),
    ])
    expect(check('put();', 'fn put() { store(fx.px, vec4f(1.0)); }')).toEqual([
      expect.stringContaining("store() may be called only in a compute pass's own function, not in put."),
    ])
    expect(check('store(fx.px, first());')).toEqual([expect.stringContaining('passes run once each')])
  })

  it('measures the memory of a workgroup', () => {
    const measure = (code: string) => checkWorkgroupMemory(tokenizeShader(code).tokens)
    // A vec3f takes 16 bytes in an array, so 100 of them take 1600; the single f32 is rounded up
    // to 16.
    expect(measure('var<workgroup> a: array<vec3f, 100>; var<workgroup> b: f32;').bytes).toBe(1616)
    expect(measure('var<workgroup> a: array<array<atomic<u32>,4>,8>;').bytes).toBe(128)
    // 1025 times 16 bytes is 16400, one vec4 more than the 16384 that WebGPU grants by default.
    expect(measure('var<workgroup> a: array<vec4<f32>, 1025>;').issues).toMatchObject([
      { code: 'shader_workgroup_too_large', message: expect.stringContaining('16400 bytes') },
    ])
    for (const [code, message] of [
      ['var<workgroup, read_write> a: f32;', 'takes no access mode'],
      ['fn f() { var<workgroup> a: f32; }', 'at module scope'],
      ['var<workgroup> a: atomic<f32>;', 'no float atomics'],
      ['var<workgroup> a: mat2x2f;', 'Workgroup variables hold'],
    ]) {
      expect(measure(code!).issues).toMatchObject([{ message: expect.stringContaining(message!) }])
    }
  })
})

it('lets a module declare exactly the bindings that are made for it', () => {
  const shade = 'fn fx_shade(p: vec4<f32>) -> vec4f { return p; }'
  // A uniform size of 64 bytes means four vec4 of 16 bytes, so block(4) fits and block(5) does
  // not.
  const check = (code: string, kind: 'effect' | 'generator' = 'effect') =>
    checkShaderModule(`${code} ${shade}`, { kind, inputCount: 1, uniformSize: 64 }).map(({ code }) => code)
  const block = (size: number) =>
    `struct Block { fx_u: array<vec4<f32>, ${size}>, } @group(0) @binding(2) var<uniform> x_1: Block;`
  const layer = '@group(0) @binding(1) var layer: texture_2d<f32>;'
  // The order of the group and binding attributes does not matter, nor do the names of the
  // variables.
  expect(check(`${block(4)} ${layer} @binding(13) @group(0) var wrap: sampler;`)).toEqual([])
  expect(moduleUniformArraySize(tokenizeShader(block(4)).tokens, 'Block')).toBe(4)
  // Each case breaks one rule: the block's size, a layer in a generator, a second texture for one
  // input, another group, writable storage, and an entry point of its own.
  for (const [code, kind] of [
    [block(5)],
    [layer, 'generator'],
    ['@group(0) @binding(6) var second: texture_2d<f32>;'],
    ['@group(1) @binding(0) var other: sampler;'],
    ['@group(0) @binding(27) var<storage, read_write> sums: array<u32, 4>;'],
    ['@fragment fn main() {}'],
  ] as const) {
    expect(check(code, kind)).toEqual(['shader_forbidden_construct'])
  }
  // Of the names starting fx, fx_shade passes in every case above, while fx_main is refused.
  expect(check('fn fx_main() {}')).toEqual(['shader_reserved_name'])
})
