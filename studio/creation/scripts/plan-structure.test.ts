/*
 * Tests checkPlanStructure on small plans that are first parsed with scenePlanSchema, so defaults
 * such as empty cameras are filled in as they are for a real script. A table pairs each faulty
 * plan with the exact issues it must give, and a last test covers groups with absolute placement.
 */
import { expect, it } from 'vitest'
import { scenePlanSchema } from './plan-schema'
import { checkPlanStructure } from './plan-structure'

/**
 * The later fields win, so a test can replace even the content, which otherwise repeats the id.
 */
const text = (id: string, fields: object = {}) => ({ id, kind: 'text', content: id, ...fields })
const group = (id: string, children: string[], fields: object = {}) => ({
  id,
  kind: 'group',
  children,
  ...fields,
})
/**
 * Leaves out cameras, lights and composition, which the schema fills in.
 */
const precomp = (id: string, children: string[] = []) => ({ id, kind: 'precomp', children })
const call = (recipe: string, node: string, fields: object = {}) => ({ recipe, node, ...fields })

// Some rows also prove what stays silent. In the first, the unknown child “lost” goes unreported
// because the doubled names end the check. In the references row the click may cross into a
// precomp while the callout may not. In the sequences row “lost” is skipped, as three beats with
// one transition already fail.
it.each([
  [
    'names, before all else',
    { nodes: [text('a'), text('a'), group('g', ['lost'])], cameras: [{ id: 'a' }] },
    [
      ['/nodes/1/id', 'Two nodes are called “a”.'],
      ['/cameras/0/id', 'Two nodes are called “a”.'],
    ],
  ],
  [
    'children',
    { nodes: [text('a'), group('g', ['a']), group('h', ['a', 'b'])] },
    [
      ['/nodes/2/children/0', '“a” is already inside “g”.'],
      ['/nodes/2/children/1', 'No node is called “b”.'],
    ],
  ],
  [
    'mattes',
    { nodes: [text('a', { matte: { node: 'g' } }), group('g', ['a'], { fill: '#ffffff' })] },
    [['/nodes/0/matte/node', '“g” draws “a” as one of its layers, so it cannot be its matte.']],
  ],
  [
    'loops, one of them',
    { nodes: [group('a', ['b']), group('b', ['c']), group('c', ['a']), group('d', ['d'])] },
    [['/nodes', '“a” contains itself.']],
  ],
  [
    'references between precomps',
    {
      nodes: [text('in'), text('out'), precomp('p', ['in'])],
      animations: [call('click', 'out', { target: 'in' }), call('callout', 'out', { target: 'in' })],
    },
    [['/animations/1/target', '“out” and “in” are in different precomps; a reference stays inside one.']],
  ],
  [
    'sequences',
    {
      nodes: [text('t'), precomp('inner', ['t']), precomp('outer', ['inner']), precomp('free')],
      sequences: [
        { beats: ['outer', 'free', 'lost'], transitions: [null] },
        { beats: ['inner', 'free', 't'], transitions: [null, null] },
      ],
    },
    [
      ['/sequences/0', 'A sequence has one transition (or cut) between each two beats.'],
      ['/sequences/1/beats/0', 'beat “inner” is inside another precomp; beats play on the timeline.'],
      ['/sequences/1/beats/2', 'beat “t” is not a precomp.'],
    ],
  ],
  [
    'calls on nodes of another kind',
    {
      nodes: [group('g', [])],
      cameras: [{ id: 'c' }],
      animations: [call('typewriter', 'g'), call('pop', 'c')],
    },
    [
      ['/animations/0/node', 'anim.typewriter types the words of a text; “g” is a group.'],
      ['/animations/1/node', 'anim.pop moves a layer with a picture; “c” is a camera.'],
    ],
  ],
])('finds wrong %s', (_what, plan, issues) => {
  // Compares the whole list, so the order of the issues is tested too, and an extra issue fails
  // the row.
  const found = checkPlanStructure(scenePlanSchema.parse(plan))
  expect(found.map(({ pointer, message }) => [pointer, message])).toEqual(issues)
})

it('places the children of an absolute group from its own corner', () => {
  const plan = (fields: object) =>
    scenePlanSchema.parse({
      nodes: [text('a', { x: -10 }), group('g', ['a'], { absolute: true, ...fields })],
    })
  // The text gives no y, so the message must show 0 for it.
  expect(checkPlanStructure(plan({}))[0]).toMatchObject({
    pointer: '/nodes/1/absolute',
    message: expect.stringContaining('“a” at -10, 0 sits outside it'),
  })
  // With a width of its own the group is accepted, although the child still stands at -10.
  expect(checkPlanStructure(plan({ width: 400 }))).toEqual([])
  // The clash with layout is reported in place of the child's position.
  expect(checkPlanStructure(plan({ layout: 'row' }))[0]!.pointer).toBe('/nodes/1/layout')
})
