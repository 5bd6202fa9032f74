/*
 * Bundles the script of a page into one HTML string and provides it in three settings. The
 * development server builds it at the first request and keeps it until a watched file changes. The
 * client build emits it minified as an asset, and the preview server only sets the policy header
 * before passing the request on. The policy also stands in the page itself, as a meta tag.
 */
import { fileURLToPath } from 'node:url'
import { build, type Plugin, type Rollup } from 'vite'
import { SCENE_BASE_URL } from '../studio/creation/graphics/scene-address.ts'

const FILE_NAME = 'code-layer.html'
const FOLDER = fileURLToPath(new URL('../studio', import.meta.url))

/** Scenes are foreign code: their page reaches nothing but what it is handed. */
const POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' blob:",
  "style-src 'unsafe-inline' blob: data:",
  ...['img-src', 'media-src', 'font-src', 'connect-src'].map((name) => `${name} blob: data:`),
  ...['worker-src', 'child-src', 'frame-src', 'object-src', 'manifest-src'].map((name) => `${name} 'none'`),
  `base-uri ${SCENE_BASE_URL}`,
  "form-action 'none'",
  "require-trusted-types-for 'script'",
  'trusted-types default',
].join('; ')

/** The page in which code layers run: one file with its script in it, under a policy of its own. */
export function codeLayerPage(): Plugin {
  let page: Promise<string> | undefined
  return {
    name: 'code-layer-page',
    configureServer(server) {
      server.watcher.on('change', () => {
        page = undefined
      })
      server.middlewares.use(`/${FILE_NAME}`, async (_request, response, next) => {
        try {
          // Keeps the promise and not its text, so that requests arriving during a build wait for
          // that one instead of starting their own.
          page ??= buildPage(false)
          const html = await page
          response.setHeader('Content-Type', 'text/html; charset=utf-8')
          // The answer ends here and reaches no later middleware, so the headers configured for
          // the server are copied by hand.
          for (const [name, value] of Object.entries(server.config.server.headers ?? {})) {
            if (value !== undefined) response.setHeader(name, value)
          }
          response.end(html)
        } catch (error) {
          next(error)
        }
      })
    },
    configurePreviewServer(server) {
      server.middlewares.use(`/${FILE_NAME}`, (_request, response, next) => {
        response.setHeader('Content-Security-Policy', POLICY) // in place of the studio's
        next()
      })
    },
    async generateBundle() {
      // The hook can run for several environments; the page belongs to the output of the client
      // alone.
      if (this.environment.name !== 'client') return
      this.emitFile({ type: 'asset', fileName: FILE_NAME, source: await buildPage(true) })
    },
  }
}

async function buildPage(minify: boolean): Promise<string> {
  // No configuration file is loaded, so the `@` alias has to be given here. With `write: false`
  // the result comes back in memory, and a library build returns an array: one format makes one
  // output, whose first chunk is the script.
  const built = (await build({
    configFile: false,
    root: FOLDER,
    logLevel: 'error',
    publicDir: false,
    resolve: { alias: { '@': FOLDER } },
    build: {
      write: false,
      minify,
      target: 'es2023',
      lib: {
        entry: `${FOLDER}/creation/graphics/page/main.ts`,
        formats: ['iife'],
        name: 'codeLayer',
        fileName: 'code-layer',
      },
    },
  })) as Rollup.RollupOutput[]
  // An HTML parser ends an inline script at `</script`, even within a string literal. The added
  // backslash hides it from the parser, while in a JavaScript string `<\/script` still means the
  // same text.
  const script = built[0]!.output[0].code.replaceAll('</script', '<\\/script')
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta http-equiv="x-dns-prefetch-control" content="off">
<meta name="referrer" content="no-referrer">
</head>
<body><script>${script}</script></body>
</html>
`
}
