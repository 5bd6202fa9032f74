/*
 * Fills the shared stores with a small project for tests, and reads single layers back from the
 * items store by their id.
 */
import { lookUp } from '@/base/known-entries'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Composition, Project } from '@/document/records'
import { framePorts } from '@/media/frames/ports'

type TimelineFixture = Parameters<typeof fillTimeline>[0]

/** For tests alone: a project with these layers on its main timeline, the first track on top. */
export function openTestProject(
  size: { width: number; height: number },
  { compositions = [], ...timeline }: TimelineFixture & { compositions?: Composition[] },
): void {
  const metadata = { ...size, fps: 30, colorBlending: 'srgb', textParentScale: 'scale' } as const
  // The cast lets the project carry just these fields; code under test that reads others gets
  // undefined.
  CurrentProjectStore.setState({ currentProject: { id: 'project', name: 'Test', metadata } as Project })
  CompositionsStore.getState().setCompositions(compositions)
  // This port is shared by the whole module, so the answer stays in place until something sets it
  // anew.
  framePorts.mediaAlpha = () => undefined
  fillTimeline(timeline)
}

export function itemOf(id: string) {
  return lookUp(ItemsStore.getState().itemById, id)
}
