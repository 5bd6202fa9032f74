/**
 * Turkish texts for work that continues in the background, covering its states, its actions and
 * where results land. elsewhere is for a result ready in another project, and timelineClosed asks
 * the user to open the timeline it belongs to.
 */
export const backgroundTasks = {
  title: 'Arka plan işleri',
  running: 'Sürüyor',
  ready: 'Hazır',
  elsewhere: 'Başka bir projede hazır',
  failed: 'Başarısız',
  cancelled: 'İptal edildi',
  show: 'Göster',
  retry: 'Yeniden dene',
  cancel: 'İptal',
  dismiss: 'Kapat',
  note: 'Düzenleyiciyi kapattığınızda işler sürer. Döndüğünüzde sonuçlar medyaya eklenir.',
  landsHere: '{{label}} hazır olunca burada görünür',
  timelineClosed: 'Yerleştirmek için ait olduğu zaman çizelgesini açın.',
}

/**
 * The same object is available by name and, here, under the backgroundTasks key.
 */
export default { backgroundTasks }
