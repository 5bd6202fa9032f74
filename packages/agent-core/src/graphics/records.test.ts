/*
 * Checks the scene and sequence schemas by feeding them small records and comparing what they
 * refuse. Two minimal records, one for each kind of source, serve as the base, and the cases
 * spread a few changed fields over them, so that a refusal comes from those fields. Where the
 * message matters, the issues are flattened to "path: message" strings and compared as a whole
 * list, so a surplus issue or another order fails the case too.
 */
import { describe, expect, it } from 'vitest'
import type { z } from 'zod'
import * as records from './records'

const scene = {
  version: 1,
  kind: 'html',
  name: 'Title',
  width: 1920,
  height: 1080,
  fps: 30,
  durationFrames: 60,
  html: '<h1>Hi</h1>',
  css: '',
  javascript: '',
  controls: [],
}
const lottie = {
  version: 1,
  kind: 'lottie',
  name: 'Logo',
  width: 1920,
  height: 1080,
  fps: 60,
  durationFrames: 900,
  data: '{}',
}

/**
 * An input that passes gives an empty list. An issue on the value as a whole has an empty path,
 * which the filter drops, so only its message is left.
 */
function faults(schema: z.ZodType, input: unknown): string[] {
  const issues = schema.safeParse(input).error?.issues ?? []
  return issues.map(({ path, message }) => [path.join('.'), message].filter(Boolean).join(': '))
}

it('keeps resource names inside their folder', () => {
  const takes = (name: string) => records.graphicResourceNameSchema.safeParse(name).success
  expect(['pictures/a.png', '@fonts/a-b_c.woff2'].filter(takes)).toHaveLength(2)
  expect(['/a', '.a', 'a b', 'x'.repeat(241), 'a\\..\\b', ''].filter(takes)).toEqual([])
  // These pass the pattern and fall at the check of the single steps: 'a/' splits into 'a' and an
  // empty string.
  for (const name of ['a/../b', 'a//b', 'a/./b', 'a/']) {
    expect(faults(records.graphicResourceNameSchema, name)).toEqual([
      'Use a relative resource path without traversal.',
    ])
  }
})

describe('scenes', () => {
  it('fills in what a scene leaves out', () => {
    const parsed = records.htmlGraphicSchema.parse(scene)
    expect(parsed).toEqual({ ...scene, background: 'transparent', assets: [], fonts: [] })
  })

  const outOfOrder = 'Use unique state IDs and ascending frames inside the graphic duration.'
  // The IDs b0, b1 and so on are unique, so only the frames decide whether a storyboard passes.
  const beats = (...frames: number[]) => ({
    storyboard: frames.map((frame, index) => ({ id: `b${index}`, frame, title: 'Beat', action: 'Moves' })),
  })

  // The scene lasts 60 frames, so a beat may stand on 59 but not on 60. Of 40, 20, 30 only the
  // second is told, since the third is compared with the 20 before it. The 400,000 characters fit
  // the limit of one page text but not the 393,216 of the whole source.
  it.each([
    [{ libraries: ['gsap', 'gsap/SplitText'] }, []],
    [{ libraries: ['gsap/SplitText'] }, ['libraries: Declare gsap alongside its plugins.']],
    [{ libraries: ['three', 'three'] }, ['libraries: Scene libraries must be unique.']],
    [
      { modules: Object.fromEntries(Array.from({ length: 33 }, (_, index) => [`m${index}.js`, ''])) },
      ['modules: Too many scene modules.'],
    ],
    [beats(0, 30, 59), []],
    [beats(0, 30, 30), [`storyboard.2: ${outOfOrder}`]],
    [beats(0, 30, 60), [`storyboard.2: ${outOfOrder}`]],
    [beats(40, 20, 30), [`storyboard.1: ${outOfOrder}`]],
    [{ html: 'x'.repeat(400_000) }, ['Serialized graphic source exceeds the editable source budget.']],
  ])('checks %j', (fields, expected) => {
    expect(faults(records.graphicSourceSchema, { ...scene, ...fields })).toEqual(expected)
  })

  it('bounds a Lottie source', () => {
    const takes = (fields: object) => records.graphicSourceSchema.safeParse({ ...lottie, ...fields }).success
    expect(takes({})).toBe(true)
    // The first three are one past a maximum; html is a field that the strict Lottie record does
    // not know.
    expect([{ durationFrames: 901 }, { width: 1921 }, { fps: 61 }, { html: '' }].filter(takes)).toEqual([])
  })
})

it('takes a module only in a module edit', () => {
  const edit = { field: 'css', find: 'a', replace: '' }
  const misplaced = '0: Name a module only for a module edit.'
  const check = (edits: unknown) => faults(records.graphicSourceEditsSchema, edits)
  expect(check([edit, { ...edit, field: 'module', module: 'a.js' }])).toEqual([])
  expect(check([{ ...edit, field: 'module' }])).toEqual([misplaced])
  expect(check([{ ...edit, module: 'a.js' }])).toEqual([misplaced])
  // Each text of 30,000 characters is within its own limit of 32,768, but the four together pass
  // the 98,304 for all edits.
  expect(check(Array(4).fill({ ...edit, find: 'x'.repeat(30_000) }))).toEqual([
    'Source edits exceed the request budget.',
  ])
})

it('reads a sequence whose scenes lie on its tracks and share its clock', () => {
  // The page texts are taken out because a scene in a sequence names files instead and refuses
  // them as unknown fields.
  const { html, css, javascript, ...head } = scene
  const files = { html: 'a/page.html', css: 'a/page.css', javascript: 'a/page.js' }
  const clip = { ...head, files, id: 'intro', track: 'Titles', atFrame: 0 }
  const sequence = { kind: 'sequence', fps: 30, tracks: ['Titles'], scenes: [clip] }
  expect(records.sequenceFileSchema.parse(sequence).scenes[0]).toMatchObject({ id: 'intro', values: {} })
  // The second scene breaks three rules at once and all are told, in the order of the checks.
  expect(
    faults(records.sequenceFileSchema, { ...sequence, scenes: [clip, { ...clip, track: 'Bars', fps: 25 }] }),
  ).toEqual([
    'scenes.1.id: Scene IDs must be unique.',
    'scenes.1.track: Name a track of the sequence.',
    'scenes.1.fps: Give every scene the fps of the sequence.',
  ])
  const outside = { ...clip, files: { ...files, html: '../page.html' } }
  expect(records.sequenceFileSchema.safeParse({ ...sequence, scenes: [outside] }).success).toBe(false)
})
