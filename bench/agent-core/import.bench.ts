import { execFile } from 'node:child_process'
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { build } from 'vite'
import { afterAll, bench } from 'vitest'

const SOURCES = resolve('packages/agent-core/src')

const folder = await mkdtemp(join(tmpdir(), 'agent-core-'))
afterAll(() => rm(folder, { recursive: true }))

const catalogue = await bundle('catalogue', join(SOURCES, 'catalogue'))
const everything = await bundle('everything', SOURCES)

/** Every `quobrix` call is a new process. What the other two take beyond this is the import. */
bench('start Node alone', () => run('--eval', ''))

bench('import the catalogue', () => run(catalogue))

bench('import everything', () => run(everything))

async function run(...args: string[]): Promise<void> {
  await promisify(execFile)(process.execPath, args)
}

/** One file that loads every module of the folder, as the command line ships them. */
async function bundle(name: string, source: string): Promise<string> {
  const files = await readdir(source, { recursive: true })
  const modules = files.filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  const entry = join(folder, `${name}.ts`)
  const exports = modules.map(
    (file, index) => `export * as m${index} from ${JSON.stringify(join(source, file))}`,
  )
  await writeFile(entry, exports.join('\n'))
  await build({
    configFile: false,
    logLevel: 'error',
    ssr: { noExternal: true },
    build: {
      ssr: entry,
      outDir: join(folder, name),
      rolldownOptions: { output: { entryFileNames: 'index.mjs' } },
    },
  })
  return join(folder, name, 'index.mjs')
}
