/*
 * Builds the route tree of the studio and the router over it. Pages under `homeFrameRoute` share
 * the home frame, and several of them load their code only when needed. The editor route hangs
 * directly under the root and only loads its project. Failures reach `RouteError`, and unknown
 * addresses or projects reach `NotFound`.
 */
import {
  createRootRoute,
  createRoute,
  createRouter,
  lazyRouteComponent,
  notFound,
  redirect,
} from '@tanstack/react-router'
import { withEditorTexts } from '@/locales/runtime'
import { AppLayout } from '../home/app-layout'
import { loadProjectToEdit } from '../home/editor-start'
import { HomeFrame, HomeRoute } from '../home/home-frame'
import { ProjectNotFoundError } from '../home/project-launch'
import { NotFound, RouteError } from './route-error'

const rootRoute = createRootRoute({
  component: AppLayout,
  errorComponent: RouteError,
  notFoundComponent: NotFound,
})

const startRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/',
  // Thrown before anything loads. `replace` keeps `/` out of the history, where going back would
  // only redirect again.
  beforeLoad: () => {
    throw redirect({ to: '/projects', replace: true })
  },
})

/**
 * Has an `id` and no path, so it wraps its children in the frame without adding anything to their
 * addresses.
 */
const homeFrameRoute = createRoute({ getParentRoute: () => rootRoute, id: 'home', component: HomeFrame })

const homeRoute = createRoute({
  getParentRoute: () => homeFrameRoute,
  path: '/projects',
  component: HomeRoute,
})

const allProjectsRoute = createRoute({
  getParentRoute: () => homeFrameRoute,
  path: '/projects/all',
  component: lazyRouteComponent(() => import('../home/projects-page'), 'AllProjectsRoute'),
})

const seriesListRoute = createRoute({
  getParentRoute: () => homeFrameRoute,
  path: '/projects/series',
  component: lazyRouteComponent(loadSeriesPages, 'SeriesListRoute'),
})

const seriesRoute = createRoute({
  getParentRoute: () => homeFrameRoute,
  path: '/projects/series/$seriesId',
  component: lazyRouteComponent(loadSeriesPages, 'SeriesRoute'),
})

const accountRoute = createRoute({
  getParentRoute: () => homeFrameRoute,
  path: '/account',
  // The address is free input: `tab` passes only as a string, anything else is dropped and the
  // page opens without one.
  validateSearch: ({ tab }): { tab?: string } => (typeof tab === 'string' ? { tab } : {}),
  component: lazyRouteComponent(loadAccountPage, 'AccountRoute'),
})

/** Draws nothing itself: the editor stands in a layer of the layout. Always reads the project as it is now. */
const editorRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/editor/$projectId',
  preload: false,
  gcTime: 0,
  // With `preload` off, pointing at a link doesn't load the project, although `defaultPreload` is
  // `intent`; with `gcTime` at zero, the result isn't kept after leaving.
  loader: async ({ params }) => {
    try {
      return await loadProjectToEdit(params.projectId)
    } catch (error) {
      // A missing project becomes a not-found answer whose `data` makes `NotFound` speak of a
      // project instead of a page. Other errors pass on unchanged.
      throw error instanceof ProjectNotFoundError ? notFound({ data: error.projectId }) : error
    }
  },
})

export const router = createRouter({
  routeTree: rootRoute.addChildren([
    startRoute,
    homeFrameRoute.addChildren([homeRoute, allProjectsRoute, seriesListRoute, seriesRoute, accountRoute]),
    editorRoute,
  ]),
  defaultPreload: 'intent',
  defaultErrorComponent: RouteError,
  defaultNotFoundComponent: NotFound,
})

/** Its shortcuts name the commands of the editor. */
function loadAccountPage() {
  return withEditorTexts(import('../account/account-page'))
}

function loadSeriesPages() {
  return withEditorTexts(import('../home/series/series-routes'))
}

/**
 * Tells the library the type of this router, so links and redirects are checked against the paths
 * above.
 */
declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router
  }
}
