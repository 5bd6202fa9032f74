/*
 * Checks the search for commands and the help texts against the real catalogue. Plain wishes go
 * through searchCommands, while commandHelp, helpFor and rootHelp are compared with pieces of
 * their output. Many expectations hold exact wording, flag order and spacing, so a change to a
 * command's schema or summary can break them without any change to the help itself.
 */
import { describe, expect, it } from 'vitest'
import { findCommand } from './catalogue'
import { commandHelp, helpFor, rootHelp, searchCommands, searchText, searchWords } from './help'

describe('the search', () => {
  // Wishes in everyday words, which often share no word with the command's name. The command has
  // to be among the results, at whatever place.
  it.each([
    ['cut out the pauses', 'speech silence'],
    ['make the title red', 'text style'],
    ['change the font', 'text style'],
    ['fix a typo in the title', 'text update'],
    ['louder', 'audio set'],
    ['ums', 'speech fillers'],
    ['add background music', 'music fit'],
    ['put subtitles on the video', 'caption add'],
    ['slow this clip down', 'clip speed'],
    ['zoom in slowly', 'keyframe set'],
    ['ken burns', 'preset apply'],
    ['title card', 'text add'],
    ['follow a path', 'keyframe behaviours'],
    ['fade out the music', 'audio set'],
    ['make the picture brighter', 'effect add'],
    ['export it as an mp4', 'render'],
    ['blur the faces', 'track blur-faces'],
    ['make it vertical for tiktok', 'project canvas'],
    ['the footage is shaky', 'stabilize clip'],
  ])('finds what "%s" means', (wish, name) => {
    expect(searchCommands(wish).map((command) => command.name)).toContain(name)
  })

  // Stricter than the table above: the command has to come first. The word "constructor" checks
  // that a name which plain objects inherit does not disturb the ranking.
  it.each([
    ['trim clip', 'clip trim'],
    ['lower thirds', 'graphic create'],
    ['sound effects', 'audio sfx'],
    ['undo', 'undo'],
    ['constructor clip trim', 'clip trim'],
    ['make the film shorter', 'clip trim'],
    ['swap two scenes', 'clip reorder'],
    ['restyle all titles', 'text preset'],
    ['make a vertical version', 'project canvas'],
  ])('puts the best first for "%s"', (query, name) => {
    // With no result this compares undefined and fails with a readable message instead of
    // throwing.
    expect(searchCommands(query)[0]?.name).toBe(name)
  })

  it('shows as many as were asked for, or says what else to try', () => {
    // Counts the lines that start with a command, so exactly the 12 requested have to appear.
    expect(searchText('clip', 12).match(/^quobrix clip/gm)).toHaveLength(12)
    expect(searchText('the a of')).toBe(
      'Nothing matches "the a of". Try other words, or quobrix help for the groups.',
    )
  })

  it('leaves out words that say nothing', () => {
    // The apostrophe parts "clip's" into two words, "the" is dropped, and capitals become small.
    expect(searchWords("Trim the clip's END")).toEqual(['trim', 'clip', 's', 'end'])
  })
})

it('lists the flags of a command with their values', () => {
  const help = commandHelp(findCommand(['clip', 'insert'])!.command)
  expect(help).toContain(
    'quobrix clip insert --asset-id <text> --mode append|insert|overwrite --target {type:existing,trackId}|{type:new,name?}\n\nPlace an asset',
  )
  // The indent and the line break pin the whole line, so nothing may follow the range.
  expect(help).toContain('  --duration-frames <int> (1–100000000)\n')
  expect(help).toContain('Each run is one Undo step.\n')
  expect(commandHelp(findCommand(['undo'])!.command)).not.toContain('required')
})

it('tells where null is an answer', () => {
  const help = commandHelp(findCommand(['clip', 'parent'])!.command)
  // The flag has to be given even though its value may be null.
  expect(help).toContain('--parent-item-id <text> (required, or null)')
})

it('tells what goes into JSON', () => {
  const help = commandHelp(findCommand(['audio', 'set'])!.command)
  expect(help).toContain('--settings <json> (required) an object {volumeDb?, fadeInSeconds?')
  expect(help).toContain(
    'Part of quobrix finish, which runs several edits as one Undo step. quobrix audio set sets',
  )
  // Here the sentence goes on to mention --summary, whereas for clip insert it ends after "step".
  expect(help).toContain('Each run is one Undo step; --summary names it.')
  expect(commandHelp(findCommand(['keyframe', 'behaviours'])!.command)).toContain(
    '\nEach of the behaviours is one of:\n  {id?, type: "oscillate", targetProperty, enabled, amplitude,',
  )
})

it('names the batch command, not its alias, as the whole', () => {
  expect(commandHelp(findCommand(['depth', 'set'])!.command)).toContain('Part of quobrix footage edit,')
})

it('shows the first optional flags and counts the others', () => {
  const listed = helpFor(['music']).text.split('\n')
  // The list holds whole lines, so this one must match from start to end: both required flags,
  // three optional ones, and a count of the one left out.
  expect(listed).toContain(
    'quobrix music make --style launch|corporate|ambient|cinematic --duration-seconds <n> [--bpm <n>] [--energy low|medium|high] [--ending ring|button] [+1 more]',
  )
})

// Extra words after a command still show that command, and an unknown word after a group shows the
// group, both with exit 0. An unknown first word gives 2.
it.each<[string[], number, string]>([
  [['clip', 'trim'], 0, 'quobrix clip trim --item-id'],
  [['clip', 'trim', 'nonsense'], 0, 'quobrix clip: clips'],
  [['clip', 'nonsense'], 0, 'quobrix clip: clips'],
  [['nonsense'], 2, 'No command or group "nonsense". quobrix help lists the groups.'],
])('helps with %j', (words, exit, start) => {
  const help = helpFor(words)
  expect(help.exit).toBe(exit)
  expect(help.text.startsWith(start)).toBe(true)
})

it('lists every group once', () => {
  // Everything after the heading is taken as groups, so the list has to end the text, without a
  // closing line break.
  const groups = rootHelp().split('Groups:\n')[1]!.split('\n')
  // A set drops repeats, so equal sizes mean that no group's first word occurs twice.
  expect(new Set(groups.map((group) => group.trim().split(' ')[0])).size).toBe(groups.length)
  for (const group of groups) expect(group).toMatch(/^ {2}\S+ +\S/)
})
