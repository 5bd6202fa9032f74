export const changelog = { initialRelease: '最初のリリース' }

export default { changelog }
