/*
 * Checks which licence and author are recorded for a shader, and which warnings go with them, when
 * the person, the code's comments and the file's metadata disagree or say nothing. The table runs
 * real GLSL text through the parser, so the places of comments relative to code are tested too.
 * Further tests cover a very long comment and the wording that counts as non-commercial.
 */
import { expect, it } from 'vitest'
import { readGlslSource } from './glsl-source'
import { isNonCommercial, resolveImportLicence } from './licence'
import type { GlslSource, ShaderDialect } from './records'

function resolve(dialect: ShaderDialect, code: string, stated = {}, metadata = {}) {
  const found = resolveImportLicence(dialect, readGlslSource(code) as GlslSource, stated, metadata)
  // Warnings shrink to code and line, so their wording can change without breaking the table.
  return { ...found, warnings: found.warnings.map(({ code: warning, line }) => [warning, line]) }
}

const CODE = 'float a;\n'

it.each<[ShaderDialect, string, object, object, object]>([
  [
    'shadertoy',
    CODE,
    {},
    {},
    { license: 'CC BY-NC-SA 3.0 (Shadertoy default)', warnings: [['license_noncommercial', undefined]] },
  ],
  ['glsl', CODE, {}, {}, { license: 'Unknown', warnings: [['license_unknown', undefined]] }],
  [
    'glsl',
    `${CODE}// MIT License: the noise below\n`,
    {},
    {},
    {
      license: 'Unknown',
      warnings: [
        ['license_unknown', undefined],
        ['license_in_snippet', 2],
      ],
    },
  ],
  ['glsl', `${CODE}// MIT License\n`, { license: ' CC0 ' }, {}, { license: 'CC0', warnings: [] }],
  [
    'shadertoy',
    `// Created by Ada Example - 2021\n// License Creative Commons Attribution-NonCommercial-ShareAlike 3.0 Unported License.\n${CODE}`,
    {},
    {},
    { license: 'CC BY-NC-SA 3.0', author: 'Ada Example', warnings: [['license_noncommercial', undefined]] },
  ],
  [
    'isf',
    `// Copyright (c) 2020 Ada Example. MIT License\n${CODE}`,
    { author: 'Bo' },
    { author: 'Cy', license: 'GPL' },
    { license: 'MIT', author: 'Bo', warnings: [] },
  ],
  ['isf', CODE, {}, { author: 'Cy', license: 'GPL' }, { license: 'GPL', author: 'Cy', warnings: [] }],
])('records the licence of %s code %j', (dialect, code, stated, metadata, expected) => {
  expect(resolve(dialect, code, stated, metadata)).toEqual(expected)
})

it('reads a long comment of empty lines at once', () => {
  // The name comes last, behind three near misses and their long runs of line feeds.
  const blanks = '\n'.repeat(50_000)
  const comment = `/* copyright${blanks}authors${blanks}made by${blanks}Author: Ada Example */`
  expect(resolve('glsl', `${comment}${CODE}`).author).toBe('Ada Example')
})

// `GNU functions` holds the letters `nc` inside a word, which must not count as NC.
it.each([
  ['CC BY-NC-SA 3.0', true],
  ['Free for noncommercial use', true],
  ['MIT', false],
  ['GNU functions', false],
])('reads %s', (license, expected) => {
  expect(isNonCommercial(license)).toBe(expected)
})
