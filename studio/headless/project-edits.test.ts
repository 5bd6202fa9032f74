/*
 * Runs in-place edits against a real project file: writers that overlap must either end up in the
 * file or be refused, and an edit without effect must leave the file untouched.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { makeFolder } from './lib/workspace-fixture'
import { projectToEdit } from './project-edits'

it('loses no edit that was reported as done when several change one project at once', async () => {
  const folder = makeFolder({ 'film.json': { id: 'film', name: '' } })
  const file = join(folder, 'film.json')
  const edit = async (name: string) => {
    const { project, write } = projectToEdit({ project: file, 'in-place': true })
    await write({ ...project, name: project.name + name })
    return name
  }
  let done = ''
  for (let round = 0; round < 5; round++) {
    // A refused edit rejects, so the outcomes are collected with allSettled and only the fulfilled
    // ones count towards the expected name.
    const outcomes = await Promise.allSettled(['a', 'b', 'c'].map(edit))
    for (const outcome of outcomes) {
      if (outcome.status === 'fulfilled') done += outcome.value
      else expect(outcome.reason.message).toContain('was changed by somebody else')
    }
  }
  // At least one edit must get through per round, so 5 rounds of three give between 5 and 15
  // letters.
  expect(done.length).toBeGreaterThanOrEqual(5)
  expect(JSON.parse(readFileSync(file, 'utf8')).name).toBe(done)
  // Nothing that was needed for locking or writing may stay beside the project.
  expect(readdirSync(folder)).toEqual(['film.json'])
})

it('writes no new version of a project that an edit left as it was', async () => {
  const film = { id: 'film', name: 'Film', updatedAt: 5, versions: ['a'] }
  const file = join(makeFolder({ 'film.json': film }), 'film.json')
  const { project, write } = projectToEdit({ project: file, 'in-place': true })
  expect(await write({ ...project, updatedAt: 9 })).toBe(file)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(film)
})
