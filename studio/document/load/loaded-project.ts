let loadedProjectId: string | null = null

/** The project whose timeline the stores hold: for a moment it may not be the open one. */
export function getLoadedProjectId(): string | null {
  return loadedProjectId
}

export function setLoadedProjectId(projectId: string): void {
  loadedProjectId = projectId
}
