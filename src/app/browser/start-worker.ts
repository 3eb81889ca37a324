import '../../platform/browser/array-copies.ts';
import './sqlite-program.ts';

// The first script of the data worker only calls for the rest: browsers keep the compiled code of what is imported in
// this way, but would compile a first script anew at each start.
const loaded = import('./worker.ts');
loaded.catch(reportError);

// What the page says to the port meanwhile waits there.
addEventListener('message', async ({ ports: [port] }) => (await loaded).listen(port as MessagePort), { once: true });
