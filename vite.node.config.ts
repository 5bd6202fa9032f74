/*
 * Bundles three Node programs from their entry files into dist and writes a JSON file of build
 * facts beside them. Those facts are worked out once, when the config is evaluated and the plugin
 * is created, and are only written out when the bundle is generated. Imported packages are bundled
 * in too, apart from the three listed as external, which must be installed where the programs run.
 */
import { fileURLToPath } from 'node:url'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import { defineConfig, loadEnv, type Plugin } from 'vite'
import { resolve } from './vite.config.ts'

const file = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What the desktop app has to know of the build. The studio's own settings say it. */
function buildInfo(): Plugin {
  // The mode is fixed, so the production settings are read whatever mode the build runs in.
  // Without a prefix argument, loadEnv returns only names that begin with VITE_.
  const env = loadEnv('production', file('./studio'))
  const { VITE_API_ORIGIN: api = '', VITE_STUDIO_ORIGIN: studioOrigin = '' } = env
  // An empty variable must become null here: the ?? below would keep an empty string and lose the
  // studio's origin.
  const developmentOrigin = process.env.QUOBRIX_DEV_SERVER || null
  // An API origin of "/" means the studio's own, so the studio origin is written in its place.
  // Realm and protocol use ||, so an empty setting also gets the default.
  const info: BuildInfo = {
    environment: 'production',
    apiOrigin: api === '/' ? studioOrigin : api,
    studioOrigin: developmentOrigin ?? studioOrigin,
    marketingOrigin: env.VITE_SITE_ORIGIN ?? '',
    authRealm: env.VITE_AUTH_REALM || 'quobrix-production',
    authProtocol: env.VITE_APP_SCHEME || 'quobrix-studio',
    rendererDevOrigin: developmentOrigin,
    updateOrigin: env.VITE_UPDATE_ORIGIN ?? '',
    updateKey: env.VITE_UPDATE_KEY ?? '',
    copyright: env.VITE_COPYRIGHT ?? '',
    profileName: 'Quobrix Studio',
  }
  return {
    name: 'build-info',
    generateBundle() {
      // A fileName, unlike a name, is kept as it is, without a hash, so the file can be found by a
      // fixed path.
      this.emitFile({ type: 'asset', fileName: 'build-info.json', source: JSON.stringify(info, null, 2) })
    },
  }
}

/** The programs that run in Node, with all they use of the repository in them. */
export default defineConfig({
  resolve,
  publicDir: false,
  plugins: [buildInfo()],
  ssr: { noExternal: true, external: ['playwright-core', '@sparticuz/chromium', 'ws'] },
  build: {
    ssr: true,
    outDir: 'dist',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: {
      input: {
        quobrix: file('./cli/main.ts'),
        engine: file('./studio/headless/program.ts'),
        'agent-host': file('./agent-host/main.ts'),
      },
      output: {
        entryFileNames: '[name].js',
        chunkFileNames: 'lib/[name]-[hash].js',
      },
    },
  },
})
