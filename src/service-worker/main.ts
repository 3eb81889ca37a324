// What the browser does for the app outside its windows. Each file listens for its own events.
import './push-messages.ts';
import './serve-app.ts';
