// @ts-check
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createServer } from 'vite'
import { ROOT } from './setup.mjs'

/**
 * Writes into the studio's table of fonts which OpenType features their files have:
 * node scripts/font-features.mjs FOLDER...
 * Each folder is an unpacked web font package; the families that the studio serves itself are read as well.
 */

const TABLE = join(ROOT, 'studio/text/fonts/font-file-facts.ts')

/**
 * Vite is only a loader here: it runs the studio's TypeScript modules in Node, without a port, a
 * web socket or a search for dependencies.
 */
const modules = await createServer({
  root: ROOT,
  configFile: false,
  appType: 'custom',
  server: { middlewareMode: true, ws: false },
  optimizeDeps: { noDiscovery: true },
})
const { toSfntBytes } = await load('font-file')
const { switchableFeatures } = await load('feature-tables')
const { FONT_FAMILIES } = await load('font-families')
const { FONT_FILE_FACTS } = await load('font-file-facts')
const { SELF_HOSTED_FAMILIES } = await load('self-hosted-families')

/** @type {Map<string, string[]>} */
const filesByFamily = new Map()
for (const [family, { faces }] of Object.entries(SELF_HOSTED_FAMILIES)) {
  // Several faces may name the same file; the set has it read once.
  const paths = new Set(faces.map(({ path }) => join(ROOT, 'studio/public', path)))
  if (paths.size > 0) filesByFamily.set(family, [...paths])
}
for (const folder of process.argv.slice(2)) {
  const { family } = JSON.parse(readFileSync(join(folder, 'metadata.json'), 'utf8'))
  const files = readdirSync(join(folder, 'files')).filter((name) => name.endsWith('.woff2'))
  // A folder from the command line replaces the files that were found above for a family of the
  // same name.
  filesByFamily.set(
    family,
    files.map((name) => join(folder, 'files', name)),
  )
}

const facts = {}
for (const [family] of FONT_FAMILIES) {
  const files = filesByFamily.get(family)
  const { axes, features, scripts } = FONT_FILE_FACTS[family] ?? {}
  // Features are read anew only where files are at hand; other families keep what the table says,
  // so a run with one folder loses nothing of the rest. Axes and scripts are carried over in
  // either case. A family that is no longer in `FONT_FAMILIES` drops out.
  const entry = { axes, features: files ? await featuresOf(files) : features, scripts }
  if (Object.values(entry).some((fact) => fact !== undefined)) Object.assign(facts, { [family]: entry })
}
await modules.close()

const source = readFileSync(TABLE, 'utf8')
/**
 * The search begins at the declaration, so an earlier `= {` is not hit. Everything from there to
 * the end of the file is replaced: the table has to stay the last thing in it.
 */
const start = source.indexOf('= {', source.indexOf('export const FONT_FILE_FACTS'))
writeFileSync(TABLE, `${source.slice(0, start)}= ${JSON.stringify(facts)}\n`)
// Brings the single long line of JSON into the project's format.
execFileSync('npx', ['biome', 'check', '--write', TABLE], { cwd: ROOT, stdio: 'inherit' })

/** @param {string} name */
function load(name) {
  return modules.ssrLoadModule(`/studio/text/fonts/${name}.ts`)
}

/** @param {string[]} files */
async function featuresOf(files) {
  const tags = new Set()
  for (const file of files) {
    const plain = await toSfntBytes(new Uint8Array(readFileSync(file)))
    for (const tag of switchableFeatures(plain)) tags.add(tag)
  }
  // A feature counts for the family as soon as one file has it. Sorting keeps the text the same
  // whatever the order of the files.
  return [...tags].sort().join(' ')
}
