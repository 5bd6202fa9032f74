/*
 * Registers the generation, avatar and voiceover tasks with handlers that load their modules on
 * first use. Each handler awaits its module and passes the task on, so registering itself loads
 * none of them.
 */
import { registerTaskKind } from './background-tasks'

/**
 * The runtime keeps a module once it has loaded, so calling this for every check does not fetch it
 * again.
 */
const generations = () => import('./generation-jobs')
const avatars = () => import('./avatar-work')
const voiceovers = () => import('./voiceover-work')

/** Work of the hosted service is followed from the start of the editor; how comes with the first task. */
export function followHostedTasks(): void {
  registerTaskKind('generation', {
    check: async (...task) => (await generations()).checkGeneration(...task),
    deliver: async (task) => (await generations()).deliverGeneration(task),
    open: async (task) => (await generations()).showGeneration(task),
    cancel: async ({ key }) => (await generations()).cancelGeneration(key),
  })
  registerTaskKind('avatar', {
    check: async (...task) => (await avatars()).checkAvatarWork(...task),
    deliver: async (task) => (await avatars()).importAvatarVideoResult(task),
    open: async (task) => (await avatars()).showAvatarVideo(task),
  })
  registerTaskKind('voiceover', {
    check: async (...task) => (await voiceovers()).checkVoiceover(...task),
    deliver: async (task) => (await voiceovers()).deliverVoiceover(task),
  })
}
