// @ts-check
import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join, matchesGlob } from 'node:path'
import { ROOT } from './setup.mjs'

/**
 * Reads from the hub what the models are made of, so that the studio can check what it downloads. A model that names
 * the files that are wanted of it moves on to the newest revision; the others keep theirs.
 *
 * @typedef {{ repository: string, revision: string, wanted?: string[], files: Record<string, { bytes: number, sha256: string }> }} Model
 * @typedef {{ path: string, type: string, size: number, lfs?: { oid: string } }} Entry
 */

const LIST = join(ROOT, 'studio/local-ai/models/published-models.json')
const HUB = (process.env.VITE_MODEL_HUB_ORIGIN || 'https://huggingface.co').replace(/\/+$/, '')

/** @type {Record<string, Model>} */
const models = JSON.parse(readFileSync(LIST, 'utf8'))
const chosen = process.argv.slice(2)
for (const [id, model] of Object.entries(models)) {
  if (!model.repository || (chosen.length > 0 && !chosen.includes(id))) continue
  await pinModel(model)
  writeFileSync(LIST, `${JSON.stringify(models, null, 2)}\n`)
  console.log(`${id}: ${Object.keys(model.files).length} files of ${model.repository}`)
}

/** @param {Model} model */
async function pinModel(model) {
  const { repository, wanted } = model
  const revision = wanted ? (await readHub(`api/models/${repository}`)).sha : model.revision
  /** @type {Entry[]} */
  const entries = await readHub(`api/models/${repository}/tree/${revision}?recursive=1`)
  const patterns = wanted ?? Object.keys(model.files)
  const files = entries.filter(
    ({ path, type }) => type === 'file' && patterns.some((one) => matchesGlob(path, one)),
  )
  const missing = patterns.find((one) => !one.includes('*') && !files.some(({ path }) => path === one))
  if (files.length === 0 || missing) throw new Error(`${repository} has no ${missing ?? 'such files'}.`)
  const pinned = files.map(async ({ path, size, lfs }) => {
    const sha256 = lfs?.oid ?? (await digestOf(`${repository}/resolve/${revision}/${path}`))
    return [path, { bytes: size, sha256 }]
  })
  Object.assign(model, { revision, files: Object.fromEntries(await Promise.all(pinned)) })
}

/** @param {string} path */
async function digestOf(path) {
  const body = await (await fetchFromHub(path)).arrayBuffer()
  return createHash('sha256').update(new Uint8Array(body)).digest('hex')
}

/** @param {string} path */
async function readHub(path) {
  return (await fetchFromHub(path)).json()
}

/** @param {string} path */
async function fetchFromHub(path) {
  const response = await fetch(`${HUB}/${path}`)
  if (!response.ok) throw new Error(`${path} answered ${response.status}.`)
  return response
}
