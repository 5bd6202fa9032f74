/*
 * Tests what happens around the start of a project: chips written into a prompt and read back, the
 * blueprint list over a fake file, the frame chosen for footage, and quick tools handed to the
 * project that is opened. The blueprint and quick tool tests replace storage and project creation
 * with small fakes that record their calls.
 */
import { describe, expect, test, vi } from 'vitest'
import type { BlueprintFile } from '@/storage/workspace/workspace-lists'
import type { Blueprint, FootageClip, RequestChips } from '../records'
import { createBlueprintStore } from './blueprints'
import { projectFrameFor } from './project-frame'
import { parsePromptChips, writePromptChips } from './prompt-chips'
import { type ProjectCreationService, QuickToolRunner, takePendingQuickTool } from './quick-tools'

/**
 * Brackets, spaces, a percent sign and a line break are here on purpose, as a chip is written on
 * one line with its value in brackets.
 */
const ALL_CHIPS: RequestChips = {
  workflow: { id: 'clean', name: 'Clean cut' },
  blueprint: { id: 'b 1', name: 'Weekly [draft]' },
  series: { id: 's', name: 'Harbour\nnotes' },
  avatar: { id: 'ada', name: 'Ada', image: 'https://pictures.example/a b.jpg?x=[1]', script: 'mine' },
  voice: { id: 'n%1', name: 'Nora' },
  look: { id: 'clean-highlight', name: 'Clean Highlight' },
  length: 60,
  frame: 'vertical',
  language: { code: 'pt-BR', name: 'Português' },
}

const HALF_A_MINUTE = '@length: 30 seconds [30]'

describe('a prompt carries its chips', () => {
  test('all kinds come back as they were written', () => {
    const parsed = parsePromptChips(writePromptChips('  Show the harbour.\n\nSlowly.', ALL_CHIPS, true))
    // Two things do change on the way: the text loses its outer spaces, and the line break in the
    // series name becomes a space.
    expect(parsed).toEqual({
      text: 'Show the harbour.\n\nSlowly.',
      chips: { ...ALL_CHIPS, series: { id: 's', name: 'Harbour notes' } },
      plan: true,
    })
  })

  test('a voice without a name goes by its id', () => {
    const prompt = writePromptChips('Go.', { voice: { id: 'n1', name: ' ' }, length: 30 }, false)
    expect(parsePromptChips(prompt).chips).toEqual({ voice: { id: 'n1', name: 'n1' }, length: 30 })
  })

  // Chips count only as the last lines of a prompt. A line without the @, a chip followed by more
  // text or blank lines, and a length that is no number all stay in the text. Of two lengths the
  // later wins, here 45 over 30.
  test.each([
    ['Make a film.', 'Make a film.', {}],
    ['Make a teaser.\n\nLength: 30 seconds', 'Make a teaser.\n\nLength: 30 seconds', {}],
    ['Make a teaser.\n\nPlan: first', 'Make a teaser.\n\nPlan: first', {}],
    [`Make a film.\n\n${HALF_A_MINUTE}\nand a song`, `Make a film.\n\n${HALF_A_MINUTE}\nand a song`, {}],
    [`Make a film.\n\n${HALF_A_MINUTE}\n\n`, `Make a film.\n\n${HALF_A_MINUTE}`, {}],
    [HALF_A_MINUTE, '', { length: 30 }],
    [`Go.\n\n${HALF_A_MINUTE}\n@length: 45 seconds [45]`, 'Go.', { length: 45 }],
    ['Go.\n\n@length: long [long]', 'Go.\n\n@length: long [long]', {}],
    ['', '', {}],
  ])('%j reads as the text %j', (prompt, text, chips) => {
    expect(parsePromptChips(prompt)).toEqual({ text, chips, plan: false })
  })
})

describe('blueprints', () => {
  const blueprint = (id: string, name: string, at: number): Blueprint => ({
    id,
    name,
    at,
    source: 'project',
    request: { prompt: name },
    canvas: { width: 1920, height: 1080, fps: 30 },
  })
  const storeOver = (stored: Blueprint[], write: BlueprintFile['write']) => {
    const store = createBlueprintStore({ load: async () => stored, write })
    // The spread copies `blueprints` as it is at this moment, so `names` asks the store again each
    // time. It gives ids, not names.
    return { ...store.getState(), names: () => store.getState().blueprints.map(({ id }) => id) }
  }

  test('a name is kept once, and an unknown id writes nothing', async () => {
    const write = vi.fn(async () => {})
    const store = storeOver([blueprint('a', 'Weekly', 1), blueprint('b', 'Teaser', 2)], write)
    // " weekly " counts as the same name as "Weekly", so `c` replaces `a`. Deleting an unknown id
    // adds no write, which leaves a single one.
    await store.save(blueprint('c', ' weekly ', 3))
    expect(store.names()).toEqual(['c', 'b'])
    await store.delete('gone')
    expect(write).toHaveBeenCalledTimes(1)
  })

  test('a failed save is taken back, and the next one writes the healed list', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const written: string[][] = []
    const store = storeOver([blueprint('a', 'Weekly', 1)], async (list) => {
      written.push((list as Blueprint[]).map(({ id }) => id))
      if (written.length === 1) throw new Error('The disk is full.')
    })
    // Both saves start before either is written, so the second has changed the list by the time
    // the first one fails. `b` is then taken back, `a` returns, and the second write must already
    // carry [c, a].
    const saves = [store.save(blueprint('b', 'Weekly', 2)), store.save(blueprint('c', 'Teaser', 3))]
    const [first, second] = await Promise.allSettled(saves)
    expect([first!.status, second!.status]).toEqual(['rejected', 'fulfilled'])
    expect(store.names()).toEqual(['c', 'a'])
    expect(written[1]).toEqual(['c', 'a'])
  })
})

// The odd width 1919 becomes 1920, while 29.97 frames per second are kept. A rate of 27 becomes
// 25, a missing rate becomes 30, and without a size there is no frame at all.
test.each([
  [
    { width: 1919, height: 1080, fps: 29.97 },
    { width: 1920, height: 1080, fps: 29.97 },
  ],
  [
    { width: 640, height: 360, fps: 27 },
    { width: 640, height: 360, fps: 25 },
  ],
  [
    { width: 640, height: 360 },
    { width: 640, height: 360, fps: 30 },
  ],
  [{ fps: 30 }, null],
])('footage of %j wants a project of %j', (video, frame) => {
  expect(projectFrameFor(video)).toEqual(frame)
})

describe('quick tools', () => {
  const steps: unknown[] = []
  const projects = {
    footageProject: async () => 'footage',
    blankProject: async (...settings: unknown[]) => {
      steps.push(settings)
      return 'blank'
    },
    open: async (id: string, fresh: boolean) => {
      // Takes the pending tool while opening, so the recorded step proves that it had been left
      // before the project was opened.
      steps.push([id, fresh, takePendingQuickTool(id)])
    },
  } as unknown as ProjectCreationService
  const run = async (request: Parameters<QuickToolRunner['run']>[0]) => {
    // Emptied in place because the fakes push to this same array; a result has to be compared
    // before the next run.
    steps.length = 0
    await new QuickToolRunner(projects).run(request)
    return steps
  }

  test('captions wait in a project of their own', async () => {
    const request = {
      tool: 'captions',
      clip: {} as FootageClip,
      look: 'bold',
      language: { id: 'de' },
    } as const
    expect(await run(request)).toEqual([
      ['footage', true, { tool: 'captions', look: 'bold', language: 'de' }],
    ])
    // Taking a pending tool also removes it, and `open` has already done so.
    expect(takePendingQuickTool('footage')).toBeNull()
  })

  test('a voiceover goes into the chosen project, else into one named after its first words', async () => {
    const speech = { script: 'The tide comes in twice a day, and nobody here looks up.', language: 'en' }
    const voice = { id: 'nora', name: 'Nora' }
    const pending = { tool: 'voiceover', voice, ...speech }
    const request = { tool: 'voiceover', voice, ...speech, credits: 4 } as const
    // With a target no project is created, and the chosen one is opened as not fresh. The
    // `credits` of the request are not part of what is left pending.
    expect(await run({ ...request, target: 'mine' })).toEqual([['mine', false, pending]])
    // The new project's name is here the first eight words of the script and an ellipsis.
    expect(await run(request)).toEqual([['The tide comes in twice a day, and…'], ['blank', true, pending]])
  })
})
