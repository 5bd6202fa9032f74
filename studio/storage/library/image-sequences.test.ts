/*
 * Checks how numbered stills are grouped, which frame rate wins, and that a sequence that is too
 * long is refused. Grouping runs on plain names, with folders cut from the path. The rate test
 * changes shared stores step by step, so the order of its steps counts.
 */
import { expect, it } from 'vitest'
import { StudioSettingsStore } from '@/base/settings'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Project } from '@/document/records'
import { encodeImageSequence, groupImageSequences, imageSequenceFps } from './image-sequences'

// `a_999` and `a_1000` differ in their number of digits, so they fall into groups of one and two,
// both too short.
it.each([
  { names: ['a_999.png', 'a_1000.png', 'a_1001.png'], runs: [] },
  { names: ['a_1.png', 'a_2.png'], runs: [] },
  { names: ['a_001.png', 'a_002.png', 'a_004.png'], runs: [] },
  { names: ['a_8.png', 'a_9.png', 'a_10.png', 'a_11.png'], runs: [] },
  { names: ['a_01.png', 'a_02.png', 'a_03.png'], runs: [['a_01.png', 'a_02.png', 'a_03.png']] },
  { names: ['a003.PNG', 'cover.png', 'a001.png', 'a002.png'], runs: [['a001.png', 'a002.png', 'a003.PNG']] },
  { names: ['x/001.png', 'x/002.png', 'y/003.png', 'y/004.png'], runs: [] },
  { names: ['001.jpeg', '002.JPG', '003.jpg'], runs: [] },
  { names: ['001.jpeg', '002.JPG', '003.jpg'], jpeg: true, runs: [['001.jpeg', '002.JPG', '003.jpg']] },
])('finds the sequences of $names', ({ names, jpeg, runs }) => {
  const { primary, sequences } = groupImageSequences(names, (name) => name.split('/').at(-1)!, {
    folderOf: (name) => name.split('/').slice(0, -1).join('/'),
    jpeg,
  })
  // The key is the lowest number, not the first listed: `a001.png`, although `a003.PNG` comes
  // before it.
  expect([...sequences]).toEqual(runs.map((run) => [run[0], run]))
  const later = runs.flatMap((run) => run.slice(1))
  expect(primary).toEqual(names.filter((name) => !later.includes(name)))
})

it('plays at the wanted rate, else at that of the settings, the project or 30', () => {
  // A rate of 0 counts as none and falls through to 30.
  expect([imageSequenceFps(12), imageSequenceFps(0)]).toEqual([12, 30])
  CurrentProjectStore.setState({ currentProject: { metadata: { fps: 25 } } as Project })
  expect(imageSequenceFps()).toBe(25)
  // The project still has 25, so this shows that the setting outranks it.
  StudioSettingsStore.getState().setSetting('imageSequenceFps', 50)
  expect(imageSequenceFps()).toBe(50)
})

it('refuses more stills than it can hold before it starts', async () => {
  // One above the limit, with a single file repeated. The refusal comes before a worker is made,
  // so the test needs none.
  const frames = new Array<File>(14_401).fill(new File([], 'a.png'))
  await expect(encodeImageSequence(frames, 25, async () => {})).rejects.toThrow('at most 14400 frames')
})
