import { z } from 'zod'
import { yieldToBrowserEventLoop } from '../event-loop'
import { hashBytes } from '../hash-bytes'
import {
  type CapabilityCall,
  type CapabilityManifest,
  EDITOR_API_VERSION,
  type ToolInfo,
  type ToolRecord,
} from '../records'
import * as audio from './audio'
import { CATALOG_VERSION } from './catalog-version'
import * as clips from './clips'
import * as conversation from './conversation'
import * as delivery from './delivery'
import * as finishing from './finishing'
import * as generation from './generation'
import * as graphics from './graphics'
import * as history from './history'
import * as lists from './lists'
import * as mattes from './mattes'
import { capabilityNames, type FamilyOf, familyOf, type ToolFamily, type ToolName, toolIn } from './names'
import * as pictures from './pictures'
import * as project from './project'
import * as scripts from './scripts'
import * as speech from './speech'
import * as tracking from './tracking'

const FAMILIES = {
  audio,
  clips,
  conversation,
  delivery,
  finishing,
  generation,
  graphics,
  history,
  lists,
  mattes,
  pictures,
  project,
  scripts,
  speech,
  tracking,
} satisfies Record<ToolFamily, object>

/** Turns `join_clips` into `joinClips`, as the records are called, and `edit_3d` into `edit3D`. */
type RecordName<Name extends string> = Name extends `${infer First}_${infer Rest}`
  ? `${First}${Capitalize<RecordName<Rest>>}`
  : Name extends '3d'
    ? '3D'
    : Name

/** What the tool's schema lets through. */
export type ToolArgs<Name extends ToolName> = Name extends ToolName
  ? (typeof FAMILIES)[FamilyOf<Name>] extends Record<RecordName<Name>, { schema: infer Schema }>
    ? z.infer<Schema>
    : never
  : never

/** A call whose arguments were checked. */
export type ToolCall<Name extends ToolName> = Omit<CapabilityCall, 'args'> & { args: ToolArgs<Name> }

/** The arguments of every tool, in catalogue order. */
export const toolSchemas = byName(({ schema }) => schema)

const toolInfo = byName(({ title, effect, description }): ToolInfo => ({ title, effect, description }))

export function getCapabilityInfo(name: ToolName): ToolInfo
export function getCapabilityInfo(name: string): ToolInfo | undefined
export function getCapabilityInfo(name: string): ToolInfo | undefined {
  return Object.hasOwn(toolInfo, name) ? toolInfo[name as ToolName] : undefined
}

/** A tool as an agent is offered it. */
export type CapabilityEntry = { name: ToolName } & ToolInfo & { inputSchema: z.core.JSONSchema.BaseSchema }

const entries = new Map<ToolName, CapabilityEntry>()
let catalog: readonly CapabilityEntry[] | undefined

export function getCapabilityCatalog(): readonly CapabilityEntry[] {
  catalog ??= capabilityNames.map(entryOf)
  return catalog
}

function entryOf(name: ToolName): CapabilityEntry {
  const entry = entries.get(name) ?? {
    name,
    ...toolInfo[name],
    inputSchema: publishArguments(toolSchemas[name]),
  }
  entries.set(name, entry)
  return entry
}

let manifest: Promise<CapabilityManifest> | undefined

export function getCapabilityManifest(): Promise<CapabilityManifest> {
  manifest ??= createManifest().catch((error) => {
    manifest = undefined
    throw error
  })
  return manifest
}

/** The fingerprint hangs on the order of keys, in the entries as in their schemas. */
async function createManifest(): Promise<CapabilityManifest> {
  // All schemas at once would hold up the page for a quarter of a second.
  const entryTexts: string[] = []
  for (const name of capabilityNames) {
    entryTexts.push(JSON.stringify(entryOf(name)))
    await yieldToBrowserEventLoop()
  }
  const text = `{"version":${EDITOR_API_VERSION},"catalog":[${entryTexts.join()}]}`
  return {
    version: EDITOR_API_VERSION,
    catalogVersion: CATALOG_VERSION,
    fingerprint: await hashBytes(new TextEncoder().encode(text)),
    tools: [...capabilityNames],
  }
}

function publishArguments(schema: z.ZodType): z.core.JSONSchema.BaseSchema {
  return z.toJSONSchema(schema, {
    io: 'input',
    target: 'draft-7',
    override: ({ jsonSchema }) => publishTupleAsArray(jsonSchema),
  })
}

/** Agents read a list of equal items with a fixed length better than one schema for each place. */
function publishTupleAsArray(node: z.core.JSONSchema.BaseSchema): void {
  const { items } = node
  if (!Array.isArray(items)) return
  const [first, ...others] = items.map((item) => JSON.stringify(item))
  if (first === undefined || others.some((other) => other !== first)) return
  node.minItems = items.length
  node.maxItems = items.length
  node.items = items[0]
}

function byName<Value>(pick: (tool: ToolRecord) => Value): Readonly<Record<ToolName, Value>> {
  return Object.fromEntries(
    capabilityNames.map((name) => [name, pick(toolIn(FAMILIES[familyOf(name)], name))]),
  ) as Record<ToolName, Value>
}
