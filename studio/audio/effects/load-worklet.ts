/**
 * Keeps one promise per context and address, so that callers at the same time share a load.
 */
const loadedModules = new WeakMap<BaseAudioContext, Map<string, Promise<void>>>()

/** Loads a worklet's module into a context, once. */
export function loadWorklet(context: BaseAudioContext, url: string): Promise<void> {
  const modules = loadedModules.get(context) ?? new Map<string, Promise<void>>()
  loadedModules.set(context, modules)
  let loading = modules.get(url)
  if (!loading) {
    loading = context.audioWorklet.addModule(url)
    modules.set(url, loading)
    // A failed load is forgotten, so that a later call can try again.
    loading.catch(() => modules.delete(url))
  }
  return loading
}
