// What the browser does for the app outside its windows. Each file listens for its own events.
import './serve-app.ts';
