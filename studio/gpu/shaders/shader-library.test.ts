/*
 * Checks the library's data without a GPU, and how a project's copy of an entry is recognized.
 */
import { existsSync } from 'node:fs'
import { expect, it } from 'vitest'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { compileShaderEffect } from './custom-shaders'
import { findLibraryCopy, loadShaderLibrary, shaderFromLibraryEntry } from './shader-library'

it('holds sound shaders, each with a picture', async () => {
  const library = await loadShaderLibrary()
  // A set drops duplicates, so the sizes agree only when no id is used twice.
  expect(new Set(library.map(({ id }) => id)).size).toBe(library.length)
  for (const entry of library) {
    const shader = shaderFromLibraryEntry(entry, 'copy')
    // Normalizing must change nothing, or a copy would differ from its entry once normalized.
    expect(normalizeCustomShader(shader)).toEqual(shader)
    expect(compileShaderEffect(shader).custom.issues, entry.id).toEqual([])
    // A preview may set only parameters that the shader has.
    const keys = Object.keys(compileShaderEffect(shader).params)
    expect(keys).toEqual(expect.arrayContaining(Object.keys(entry.preview)))
    const picture = new URL(`../../public/shader-library/${entry.id}.webp`, import.meta.url)
    expect(existsSync(picture), entry.id).toBe(true)
  }
})

it("finds the project's copy until its code is changed", async () => {
  const [entry] = await loadShaderLibrary()
  const copy = shaderFromLibraryEntry(entry!, 'copy')
  expect(findLibraryCopy([copy], entry!)).toBe(copy)
  // Even an added comment counts as a change, as the source is compared as text.
  expect(findLibraryCopy([{ ...copy, source: `${copy.source}// mine` }], entry!)).toBeUndefined()
})
