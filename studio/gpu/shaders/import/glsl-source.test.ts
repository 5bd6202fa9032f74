import { expect, it } from 'vitest'
import { declarationQualifier, declaredTypeAndNames, readGlslSource } from './glsl-source'
import { checkImportedCode } from './import-issues'
import type { GlslSource } from './records'

function read(code: string): GlslSource {
  const source = readGlslSource(code)
  if ('severity' in source) throw new Error(source.message)
  return source
}

it('knows declarations, functions and uses, whatever ends a line', () => {
  const code = [
    '#define HERE gl_FragCoord.xy',
    'struct Ray { vec3 from; };',
    'uniform highp float speed, level;',
    'layout(std140) uniform float sizes[2];',
    'float shape(vec2 p, float r);',
    'float shape(vec2 p, float r) { return p.x - r; }',
  ]
  const [source, ...others] = ['\n', '\r\n', '\r'].map((end) => read(code.join(end)))
  for (const other of others) expect(other).toEqual(source)
  expect(read(` ${code.join('\n')}`).text).toBe(
    read(`\ufeff${code.join('\n').replaceAll(' ', '\u00a0')}`).text,
  )
  const { statements, functions, uses, tokens } = source!
  expect(statements).toHaveLength(3)
  expect(functions.map(({ name, params, body }) => [name, params.length, body < 0])).toEqual([
    ['shape', 2, true],
    ['shape', 2, false],
  ])
  expect(uses.get('gl_FragCoord')).toMatchObject([{ line: 1, column: 14 }])
  expect(uses.has('xy')).toBe(false)
  expect(tokens.find(({ text }) => text === 'struct')?.line).toBe(2)
  const declared = statements.map((statement) => {
    const found = declarationQualifier(source!, statement)
    return found && declaredTypeAndNames(source!, statement, found.at)
  })
  expect(declared).toEqual([null, { type: 'float', names: ['speed', 'level'] }, null])
})

const doubling = Array.from({ length: 40 }, (_, at) => `#define M${at + 1} M${at} M${at}`).join('\n')
const nestedCalls = `#define F(x) x\n#define G ${'F('.repeat(5000)}1${')'.repeat(5000)}\nfloat a = G;`

it.each([
  [`float a = ${'('.repeat(65)}1.0`, 'Brackets nest deeper than 64 levels.', 1],
  ['#define A 1\n'.repeat(257), '257 macros; the limit is 256.', 257],
  [`#define M0 1.0\n${doubling}\nfloat a = M40;`, 'Its macros expand to more than 200000 tokens.', undefined],
  ['#define F(x) x x x x x x x x x x\nfloat a = F(F(F(F(F(F(1))))));', 'expand to more', undefined],
  [nestedCalls, 'expand to more', undefined],
  ['float a; /* no end', 'A block comment is never closed.', 1],
])('refuses code: %#', (code, message, line) => {
  const issue = readGlslSource(code)
  expect(issue).toMatchObject({ severity: 'error', message: expect.stringContaining(message) })
  expect('line' in issue ? issue.line : undefined).toBe(line)
})

it('counts a macro that names itself once', () => {
  expect(read('#define LOOP LOOP + LOOP\nfloat a = LOOP;').statements).toHaveLength(1)
})

it.each([
  ['uniform float fx_amount;', 'shader_reserved_name', undefined],
  ['float a = gl_PointCoord.x;', 'import_unsupported', 'gl_PointCoord'],
  ['#include "common.glsl"', 'import_unsupported', '#include'],
  ['#extension GL_EXT_shader_texture_lod : enable', 'import_unsupported', '#extension'],
  ['float f(samplerCube sky) { return 1.0; }', 'import_unsupported', 'samplerCube'],
  [
    '#extension GL_OES_standard_derivatives : enable\nfloat f(sampler2D map) { return 1.0; }',
    null,
    undefined,
  ],
])('judges %s', (code, issueCode, construct) => {
  const issues = checkImportedCode(read(code), ['gl_FragCoord'])
  expect(issues.map((issue) => [issue.code, issue.construct])).toEqual(
    issueCode ? [[issueCode, construct]] : [],
  )
})
