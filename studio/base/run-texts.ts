/*
 * Holds the English sentences about an agent's run, its steps and its requests for access, and
 * ties them to translation keys. The names in the tables are the last part of those keys, so
 * renaming an entry also changes its key. `runText` and `stepTitle` start from a name.
 * `accessLine` goes the other way: it gets a finished sentence and finds the name by comparing it
 * with the tables. What `askForAccess` fills in therefore has to keep a form that `accessLine` can
 * take apart.
 */
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { entriesOf } from './entries-of'
import { type TextArguments, textReason } from './text-error'
import { fillPlaceholders } from './translate'

/** What a run of the agent tells of itself, in English. Its host and the page both say it. */
export const RUN_TEXTS = {
  starting: 'Starting your agent',
  connecting: 'Connecting to {{agent}}',
  reading: 'Reading the project',
  waiting: '{{agent}} is working',
  thinking: '{{agent}} is thinking',
  responding: '{{agent}} is answering',
  compacting: '{{agent}} is summing up the conversation',
  retrying: '{{agent}} is trying again',
  settling: '{{agent}} waits for a command in the background',
  sent: 'Results sent to {{agent}}',
  signingIn: 'Finish sign-in in your browser.',
  saving: 'Saving project',
  stopping: 'Stopping the agent',
  stopped: 'Stopped. Completed edits are kept and can be undone.',
  closed: 'The project closed, so the agent stopped. Completed edits are kept.',
  unreachable: 'Editor access stopped. Refresh the agent before sending another request.',
  paused: 'Request paused. Your draft is kept.',
  restored: 'Conversation restored.',
  choices: 'Waiting for your choices',
  reviewEdit: 'Waiting for you to review the edit',
  sharePictures: 'Waiting for you to share pictures',
  approveService: 'Waiting for you to approve the service',
  approveImport: 'Waiting for you to approve the import',
  approveFile: 'Waiting for you to approve the file',
  reviewHistory: 'Waiting for you to review the history step',
  reviewStep: 'Waiting for you to review the agent’s step',
  continuingAction: 'Continuing the requested action',
  continuing: 'Continuing the request',
  declined: 'Request declined',
  toAsk: 'Switched to Ask. Each edit waits for you.',
  toPlan: 'Switched to Plan. The agent plans before it builds.',
  toAuto: 'Switched to Auto. Edits run without asking.',
  toFullAccess: 'Switched to Auto with Full access.',
  keepsFullAccess: '{{mode}} The agent’s own commands keep full access until this request ends.',
  consent: 'What you chose on the home screen goes to your agent’s provider together with this request.',
  stepStopped: 'Stopped before it finished.',
  stepLeft: 'The request ended before this step finished.',
  stepFailed: 'The tool could not finish. No batch was committed.',
  protocol:
    'The agent returned an unsupported tool message. Restart Quobrix and check the compatible runtime.',
} as const

/** What the agent does by itself; the tools of the editor have their names in their catalogue. */
export const STEP_TITLES = {
  thought: 'Thought',
  command: 'Command',
  readFiles: 'Read files',
  searchFiles: 'Search files',
  listFiles: 'List files',
  fileChanges: 'File changes',
  file: 'File',
  webPage: 'Web page',
  search: 'Search',
  guide: 'Guide',
  helper: 'Helper',
  ownTool: 'Agent tool',
  connection: 'Agent connection',
} as const

/** What the agents’ host says when the person has to allow something. */
export const ACCESS_TEXTS = {
  command: 'Run this command?',
  read: 'Read {{subject}}?',
  write: 'Change {{subject}}?',
  url: 'Open {{subject}}?',
  host: 'Allow network access to {{subject}}?',
  'custom-tool': 'Use the tool {{subject}}?',
  other: 'Allow this agent {{subject}} operation?',
  step: 'Allow a step of {{subject}}?',
  changes: 'Allow these file changes?',
  changesIn: 'Allow file changes in {{subject}}?',
  moreAccess: 'Allow more access for this task?',
  outside:
    'The provider is requesting execution outside its current sandbox. This may access files or network destinations beyond this project.',
  needed: 'The provider requires approval for this operation.',
  beyond: 'The agent asked for access beyond its sandbox.',
} as const

/** Why a command of the agent needs the person. */
export const DANGERS = {
  administrator: 'Runs with administrator rights',
  otherUser: 'Runs as another user',
  disks: 'Overwrites files or disks',
  erasedDisk: 'Erases a disk',
  changedDisks: 'Changes disks',
  programs: 'Stops other programs',
  shutdown: 'Turns the computer off',
  restart: 'Restarts the computer',
  startup: 'Changes what the computer runs by itself',
  apps: 'Controls other apps',
  deletes: 'Deletes files',
  overwrites: 'Overwrites files outside its own folder',
  moves: 'Moves files outside its own folder',
  downloaded: 'Runs code downloaded from the internet',
  permissions: 'Changes who may use files',
  unread: 'Could not read this command safely',
  computed: 'Runs commands that are only known as it runs',
  computedProgram: 'Runs a program that is only known as it runs',
  code: 'Runs code that may delete files or start programs',
  engine: 'Starts the engine',
  remote: 'Rewrites history on a remote',
  discards: 'Discards work in a git project',
} as const

/** A card has room for 160 characters, and `accessLine` knows a question only with its end. */
const LONGEST_SUBJECT = 120

/**
 * The sentences themselves, not their names, as `accessLine` looks a danger up by its sentence.
 */
export type Danger = (typeof DANGERS)[keyof typeof DANGERS]

/**
 * The names here, unlike `Danger`: `stepTitle` needs them for both the title and the key.
 */
export type StepTitle = keyof typeof STEP_TITLES

/**
 * Answers the sentence with its key and values, so that it can be said in another language later.
 * The type of the arguments is derived from the exact text, which is why `RUN_TEXTS` has to stay
 * `as const`; with plain strings the placeholders would be lost to the type.
 */
export function runText<const Name extends keyof typeof RUN_TEXTS>(
  name: Name,
  ...[values]: TextArguments<(typeof RUN_TEXTS)[Name]>
) {
  return textReason(`agentPanel.said.${name}`, RUN_TEXTS[name], values)
}

/**
 * Answers plain English without a key; `accessLine` can find the key again from the sentence.
 */
export function askForAccess(to: keyof typeof ACCESS_TEXTS, subject: string): string {
  // The subject is cut before it is filled in, so the words around it stay whole. The longest
  // frame, that of `other`, has 28 characters, which makes 148 at most.
  return fillPlaceholders(ACCESS_TEXTS[to], { subject: subject.slice(0, LONGEST_SUBJECT) })
}

/** A line of a request for access: its tool takes sentences alone, and some are in the agent's own words. */
export function accessLine(message: string): Reason {
  // Only a whole sentence counts: "Erases a disk" gives `erasedDisk`. Two dangers with the same
  // sentence could not be told apart, and the first would win.
  const danger = entriesOf(DANGERS).find(([, text]) => text === message)?.[0]
  if (danger) return { message, key: `agentPanel.dangers.${danger}` }
  // The first text that fits decides, in the order of the table. A new text whose start and end
  // also fit an older one's sentences would have to stand before it.
  for (const [name, text] of entriesOf(ACCESS_TEXTS)) {
    // A text without a placeholder stays in one part, so `end` is undefined and the whole sentence
    // has to match. This takes one placeholder at most: anything after a second one would be
    // ignored.
    const [start = '', end] = text.split('{{subject}}')
    const key = `agentPanel.access.${name}`
    if (end === undefined) {
      if (message === text) return { message, key }
    } else if (message.startsWith(start) && message.endsWith(end)) {
      // "Read notes.txt?" loses 5 characters in front and 1 behind, which leaves "notes.txt". The
      // end must not be empty: a slice up to -0 stops at 0 and would give an empty subject.
      return { message, key, values: { subject: message.slice(start.length, -end.length) } }
    }
  }
  // A sentence in the agent's own words has no key and is passed on as it came.
  return { message }
}

/** Of what a tool of the editor is called in the other languages. */
export function toolNameKey(tool: ToolName) {
  // `as const` keeps the exact form of the key in its type; without it the answer would be any
  // string.
  return `toolNames.${tool}` as const
}

/** As entries and events keep it. */
export function stepTitle(name: StepTitle): { title: string; titleKey: string } {
  // "webPage" gives the title "Web page" and a key that ends in `webPage`, so the English words
  // are there even without a translation.
  return { title: STEP_TITLES[name], titleKey: `agentPanel.stepTitles.${name}` }
}
