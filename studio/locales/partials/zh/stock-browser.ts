/**
 * Holds the Chinese texts of the stock search. With the kind 视频 and the id 7, addToTimeline reads
 * 将素材库视频 7 添加到时间线.
 */
export default {
  stockBrowser: {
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
  },
}
