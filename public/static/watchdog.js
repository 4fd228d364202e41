/* Offers a retry when the app does not start. Written in old JavaScript, because it must run in every browser. */
;(function () {
  if ('MSInputMethodContext' in window && 'documentMode' in document) {
    location.replace('/static/redirect.html')
    return
  }

  var isGuestPage = document.currentScript.getAttribute('data-page') === 'guest'
  var hasServiceWorkers = 'serviceWorker' in navigator

  /* The app also calls this when its start has failed. */
  window.offerRetry = function () {
    if (!confirm('Zozi has failed to load, retry?')) return
    if (!hasServiceWorkers) return location.reload()
    /* Lets the clearing page start without a question. */
    try {
      sessionStorage.setItem('🧭 afterClearPath', isGuestPage ? location.href : '/')
    } catch (refused) {}
    location.replace('/static/clear.html')
  }
  setTimeout(function () {
    if (!window.bootComplete) window.offerRetry()
  }, 10000)

  /* Removes the service workers of earlier versions, once in each browser. */
  if (isGuestPage || !hasServiceWorkers || localStorage.getItem('swRefreshRan')) return
  navigator.serviceWorker.getRegistrations().then(function (workers) {
    if (!workers.length) return localStorage.setItem('swRefreshRan', 'true')
    setTimeout(function () {
      Promise.all(
        workers.map(function (worker) {
          return worker.unregister()
        }),
      ).then(function () {
        localStorage.setItem('swRefreshRan', 'true')
        location.reload()
      })
    }, 500)
  })
})()
