/* Deletes everything that this browser has stored for the app, then opens the app again. */
const key = '🧭 afterClearPath'
/* Set by the app. Without it the page asks first, because any link may lead here and would sign the user out. */
let path
try {
  path = sessionStorage.getItem(key)
  sessionStorage.removeItem(key)
} catch (error) {
  console.error('This browser keeps nothing', error)
}

const clear = async () => {
  const names = await caches.keys()
  for (const name of names) void caches.delete(name)
  const workers = await navigator.serviceWorker.getRegistrations()
  for (const worker of workers) void worker.unregister()
  localStorage.clear()
  const databases = (await indexedDB.databases?.()) ?? []
  for (const { name } of databases) indexedDB.deleteDatabase(name)
  console.log('Cleared:', { caches: names.length, workers: workers.length, databases: databases.length })
}

const start = () => {
  document.getElementById('question').hidden = true
  document.getElementById('progress').hidden = false
  if ('serviceWorker' in navigator)
    clear().catch((error) => console.error('Not everything was cleared', error))
  // A path with two slashes at the beginning would lead to another site.
  setTimeout(() => location.replace((path || '/').replace(/^\/+/, '/')), 3000)
}

if (path) start()
else {
  const question = document.getElementById('question')
  question.hidden = false
  question.querySelector('button').onclick = start
}
