import type { Plugin } from 'vite'

const INLINE_SOURCE_MAP = '\n//# sourceMappingURL=data:'

/**
 * Sources don't change during a test run: pages and workers load each once, not with every file and worker. They come
 * without their maps, which are three quarters of each: the reporter has its own for the stack of a failure.
 */
export function keptModules(): Plugin {
  return {
    name: 'kept-modules',
    configureServer(server) {
      server.middlewares.use((_request, response, next) => {
        const setHeader = response.setHeader.bind(response)
        response.setHeader = (name, value) =>
          setHeader(name, name === 'Cache-Control' && value === 'no-cache' ? 'max-age=3600' : value)
        const end = response.end.bind(response) as (content?: unknown) => typeof response
        response.end = ((content?: unknown) => end(withoutMap(content))) as typeof response.end
        next()
      })
    },
  }
}

function withoutMap(content: unknown): unknown {
  if (typeof content !== 'string') return content
  const start = content.lastIndexOf(INLINE_SOURCE_MAP)
  return start < 0 ? content : content.slice(0, start)
}
