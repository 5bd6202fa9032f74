import type { Plugin } from 'vite'

/** Sources don't change during a test run: pages and workers load each once, not with every file and worker. */
export function keptModules(): Plugin {
  return {
    name: 'kept-modules',
    configureServer(server) {
      server.middlewares.use((_request, response, next) => {
        const setHeader = response.setHeader.bind(response)
        response.setHeader = (name, value) =>
          setHeader(name, name === 'Cache-Control' && value === 'no-cache' ? 'max-age=3600' : value)
        next()
      })
    },
  }
}
