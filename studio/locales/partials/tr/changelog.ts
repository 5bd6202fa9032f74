export const changelog = { initialRelease: 'İlk sürüm' }

export default { changelog }
