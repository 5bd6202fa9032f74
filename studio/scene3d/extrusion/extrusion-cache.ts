import { callReaderWorker } from '@/assets/bounded-reading'
import { lookUp } from '@/base/known-entries'
import { LruCache } from '@/base/lru-cache'
import type { Extrusion } from '@/document/records'
import { settledWithin } from '@/media/frames/video-readiness'
import type { ExtrudedMesh } from '../pass/records'
import {
  bevelDepthOf,
  buildExtrudedMesh,
  type ExtrudedMeshResult,
  type OutlineToExtrude,
} from './extruded-mesh'

/** What names an outline, and makes it once it has to be built. */
export interface KeyedOutline {
  /** Equal keys have equal outlines. */
  key: string
  outline(): Omit<OutlineToExtrude, 'spec'>
}

export interface KeyedMesh {
  geometryKey: string
  result: ExtrudedMeshResult
}

interface Build {
  outline: OutlineToExtrude
  /** Callers that have not given up. */
  waiting: number
  result: Promise<ExtrudedMeshResult>
  finish(result: ExtrudedMeshResult): void
}

const KEPT_MESHES = 1000
const KEPT_BYTES = 256 * 1024 * 1024
const LONGEST_BUILD_MS = 60_000
const TOO_COMPLEX: ExtrudedMeshResult = { ok: false, reason: 'outline_too_complex' }

const meshes = new LruCache<string, ExtrudedMeshResult>({
  maxEntries: KEPT_MESHES,
  maxBytes: KEPT_BYTES,
  sizeOf: (result, key) => 2 * key.length + (result.ok ? bytesOfMesh(result.mesh) : 0),
})
/** By geometry, in the order of their turn. */
const builds = new Map<string, Build>()
const listeners = new Set<() => void>()
let isBuilding = false
/** A frame was drawn without a solid. */
let isLate = false

/** Tells when a solid is there that a frame was drawn without. */
export function subscribeLateSolids(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** The meshes of these outlines, in their order; `pending` when they take longer than that. */
export async function extrudeOutlines(
  outlines: readonly KeyedOutline[],
  spec: Extrusion,
  patienceMs: number,
): Promise<KeyedMesh[] | 'pending'> {
  const { sideColor: _side, bevelColor: _bevel, backColor: _back, ...form } = spec
  const built = { ...form, depth: builtDepth(form) }
  const [formKey, builtKey] = [JSON.stringify(form), JSON.stringify(built)]
  const found = new Map<string, ExtrudedMeshResult>()
  const missing = new Map<string, KeyedOutline>()
  for (const outline of outlines) {
    const key = `${outline.key}:${builtKey}`
    const held = meshes.get(key)
    if (held) found.set(outline.key, held)
    else missing.set(key, outline)
  }
  if (missing.size > 0) {
    const results = await buildMeshes(missing, built, patienceMs)
    if (!results) return 'pending'
    for (const [at, { key }] of [...missing.values()].entries()) found.set(key, results[at]!)
  }
  return outlines.map(({ key }) => {
    const geometryKey = `${key}:${formKey}`
    return { geometryKey, result: inDepth(geometryKey, lookUp(found, key), built.depth, form.depth) }
  })
}

/** Solids with room between their bevels differ in the length of their sides alone, so that one is built for all. */
function builtDepth(spec: Extrusion): number {
  return Math.min(spec.depth, 2 * bevelDepthOf(spec) + 1)
}

function inDepth(key: string, built: ExtrudedMeshResult, from: number, to: number): ExtrudedMeshResult {
  if (!built.ok || from === to) return built
  const held = meshes.get(key)
  if (held) return held
  const positions = built.mesh.positions.slice()
  for (let at = 2; at < positions.length; at += 3) if (positions[at]! > from / 2) positions[at]! += to - from
  const { min, max } = built.mesh.bounds
  const bounds = { min, max: [max[0], max[1], max[2] + to - from] as typeof max }
  const moved = { ...built, mesh: { ...built.mesh, positions, bounds } }
  meshes.set(key, moved)
  return moved
}

/** Null when the caller's patience ends first. */
async function buildMeshes(
  missing: ReadonlyMap<string, KeyedOutline>,
  spec: Extrusion,
  patienceMs: number,
): Promise<ExtrudedMeshResult[] | null> {
  const wanted = [...missing].map(([key, { outline }]) => {
    const build = builds.get(key) ?? startBuild({ ...outline(), spec })
    builds.set(key, build)
    build.waiting++
    return build
  })
  void runBuilds()
  const all = Promise.all(wanted.map(({ result }) => result))
  let results: ExtrudedMeshResult[] | null = null
  const gathered = all.then((found) => {
    results = found
  })
  await (patienceMs < Number.POSITIVE_INFINITY ? settledWithin(gathered, patienceMs) : gathered)
  for (const build of wanted) build.waiting--
  isLate ||= !results
  return results
}

function startBuild(outline: OutlineToExtrude): Build {
  const build = { outline, waiting: 0 } as Build
  build.result = new Promise((resolve) => {
    build.finish = resolve
  })
  return build
}

async function runBuilds(): Promise<void> {
  if (isBuilding) return
  isBuilding = true
  for (const [key, build] of builds) {
    // What a moving control has left behind would hold up its last value.
    if (build.waiting > 0) {
      // One that fails must not hold up the others.
      const result = await extrude(build.outline).catch(() => TOO_COMPLEX)
      meshes.set(key, result)
      build.finish(result)
    }
    builds.delete(key)
    if (isLate) {
      isLate = false
      for (const listener of listeners) listener()
    }
  }
  isBuilding = false
}

let worker: Worker | null = null

async function extrude(outline: OutlineToExtrude): Promise<ExtrudedMeshResult> {
  // An export is off the page already.
  if (typeof document === 'undefined') return buildExtrudedMesh(outline)
  worker ??= new Worker(new URL('./extrusion.worker.ts', import.meta.url), { type: 'module' })
  const answer = await callReaderWorker(worker, outline, [], LONGEST_BUILD_MS)
  if (answer.ok) return answer.value as ExtrudedMeshResult
  worker.terminate()
  worker = null
  return TOO_COMPLEX
}

function bytesOfMesh({ positions, normals, indices }: ExtrudedMesh): number {
  return positions.byteLength + normals.byteLength + indices.byteLength
}
