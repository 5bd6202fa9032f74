export const changelog = { initialRelease: '首个版本' }

export default { changelog }
