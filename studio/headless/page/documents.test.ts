/*
 * Follows a project through its life outside the editor: made with defaults, checked, refused
 * because a load would drop a record, then accepted once that record is gone. The schema
 * descriptions are tested here too, including the list of valid names that an unknown one brings.
 */
import { expect, it } from 'vitest'
import type { Project } from '@/document/records'
import { describeSchema } from './describe-schema'
import { checkProject, commitProject, createProject } from './documents'

it('creates a project without a timeline and with the defaults of the studio', () => {
  // The empty background colour must leave no field behind; toEqual would fail on an extra empty
  // string.
  const project = createProject({ name: 'A', backgroundColor: '' })
  expect(project).toEqual({
    id: project.id,
    name: 'A',
    description: '',
    duration: 0,
    schemaVersion: 63,
    createdAt: project.createdAt,
    updatedAt: project.createdAt,
    metadata: { width: 1920, height: 1080, fps: 30, colorBlending: 'linear', textParentScale: 'scale' },
  })
  expect(createProject({ name: 'A' }).id).not.toBe(project.id)
  expect(createProject({ name: 'A', id: 'mine' }).id).toBe('mine')
  // A width of 0 is not replaced by the default, as only undefined is, so it reaches the
  // validation and throws.
  expect(() => createProject({ name: 'A', width: 0 })).toThrow('Created project failed validation')
})

it('finds a project invalid when a load would lose something of it', async () => {
  const text = { id: 'a', type: 'text', text: 'Hi', trackId: 't', from: 0, durationInFrames: 30, label: '' }
  // The text layer is readable, while no layer type “hologram” exists. The load therefore drops
  // “b”, and the check has to name it.
  const project = {
    ...createProject({ name: 'A' }),
    timeline: { tracks: [{ id: 't', name: 'V1' }], items: [text, { id: 'b', type: 'hologram', from: 0 }] },
  } as Project
  const { valid, issues } = (await checkProject({ project })) as { valid: boolean; issues: string[] }
  expect(valid).toBe(false)
  expect(issues).toEqual([expect.stringContaining('timeline.items: 1 can')])
  expect(issues[0]).toContain('(b)')
  // The commit gives the same issues as the check, as it runs that check itself.
  expect(await commitProject({ project })).toMatchObject({ ok: false, code: 'invalid_project', issues })

  // Removes the unreadable layer from the very same project, so the commit that was refused above
  // now goes through.
  project.timeline!.items.pop()
  const committed = await commitProject({ project })
  expect(committed).toMatchObject({ project: { id: project.id, timeline: { items: [{ id: 'a' }] } } })
  // The rest of the project is valid by now, so the schema version alone decides this answer.
  const newer = await checkProject({ project: { ...project, schemaVersion: 99 } })
  expect(newer).toMatchObject({ valid: false, issues: [expect.stringContaining('newer version')] })
})

it('describes the vocabulary, and names the valid words for an unknown one', () => {
  const overview = describeSchema({}) as { properties: string[]; types: string[]; tools: object[] }
  expect(overview.properties).toContain('opacity')
  expect(Object.keys(overview.tools[0]!)).toEqual(['name', 'title', 'effect'])
  expect(describeSchema({ property: 'opacity' })).toMatchObject({ property: { key: 'opacity' } })
  const camera = describeSchema({ type: 'camera' }) as { properties: { key: string }[] }
  expect(camera.properties.map(({ key }) => key)).toContain('zoom')
  // The names offered for an unknown type are the same list that the empty request gives.
  expect(describeSchema({ type: 'hologram' })).toMatchObject({ code: 'not_found', issues: overview.types })
  expect(describeSchema({ tool: 'x' })).toMatchObject({ ok: false, message: 'There is no tool "x".' })
})
