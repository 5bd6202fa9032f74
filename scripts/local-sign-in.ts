/*
 * Passes requests at the development server's sign-in path to a receiver that works with the web's
 * `Request` and `Response`. The middleware rebuilds Node's request in that form, hands it over
 * with the app's scheme and profile, and returns only the status of the answer.
 */
import { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'
import { LOCAL_SIGN_IN_PATH } from '../packages/desktop-bridge/src/bridge.ts'

const RECEIVER = fileURLToPath(new URL('../desktop/sign-in/local-sign-in.ts', import.meta.url))

/** The development server hands the sign-in of its page to the desktop app that is open. */
export function localSignIn(): Plugin {
  return {
    name: 'local-sign-in',
    configureServer(server) {
      server.middlewares.use(LOCAL_SIGN_IN_PATH, async (request, response, next) => {
        try {
          // Loaded through Vite at the time of the request, so the TypeScript runs without a build
          // of its own.
          const { acceptLocalSignIn } = await server.ssrLoadModule(RECEIVER)
          const hasBody = request.method === 'POST'
          // Only the method, the origin and the body are carried over. Node demands `duplex:
          // 'half'` when a body is a stream.
          const asked = new Request(`http://${request.headers.host}${LOCAL_SIGN_IN_PATH}`, {
            method: request.method,
            headers: { origin: request.headers.origin ?? '' },
            ...(hasBody && { body: Readable.toWeb(request) as ReadableStream, duplex: 'half' }),
          })
          const answer: Response = await acceptLocalSignIn(asked, {
            scheme: server.config.env.VITE_APP_SCHEME || 'quobrix-studio',
            profile: 'Quobrix Studio',
          })
          response.writeHead(answer.status).end()
        } catch (error) {
          next(error)
        }
      })
    },
  }
}
