export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: '搜索动画',
  clearSearch: '清除搜索',
  categories: { featured: '精选', popular: '热门', recent: '最新' },
  addToMedia: '添加到“素材”',
  added: '已添加',
  importFailed: '导入失败。点击可重试。',
  by: '作者：{{author}}',
  empty: '没有匹配的动画',
  error: '无法加载动画',
  retry: '重试',
  previous: '上一页',
  next: '下一页',
  goToPage: '页码',
  ofTotal: '共 {{total}} 页',
  attributionNote:
    '免费动画来自 LottieFiles，依据 <license>Lottie Simple License</license> 提供。发布作品时请注明创作者。',
}

export const stockBrowser = {
  search: '搜索 Pexels',
  kind: '搜索内容',
  videos: '视频',
  photos: '照片',
  kinds: {
    video: '视频',
    image: '照片',
  },
  addToTimeline: '将素材库{{kind}} {{id}} 添加到时间线',
  loading: '正在搜索…',
  empty: '没有找到内容',
  error: '搜索失败',
  more: '显示更多',
  credit: '视频和照片由 Pexels 提供',
  adding: '正在将“{{label}}”添加到时间线…',
  added: '已将“{{label}}”添加到时间线',
}

export default { lottieBrowser, stockBrowser }
