import type { GpsProblem, LocateDevice } from '../geolocation.ts';

export const locateDevice: LocateDevice = async (timeoutSeconds) => {
  try {
    const { coords } = await currentPosition({
      enableHighAccuracy: true,
      maximumAge: 0,
      timeout: timeoutSeconds * 1000,
    });
    return { latitude: coords.latitude, longitude: coords.longitude, accuracyM: coords.accuracy };
  } catch (error) {
    return problemOf(error as GeolocationPositionError);
  }
};

const currentPosition = (options: PositionOptions) =>
  new Promise<GeolocationPosition>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(resolve, reject, options);
  });

async function problemOf({ code }: GeolocationPositionError): Promise<GpsProblem> {
  switch (code) {
    case 1: {
      // Who only closed the question is asked again the next time.
      const { state } = await navigator.permissions.query({ name: 'geolocation' });
      return state === 'denied' ? 'deniedForever' : 'denied';
    }
    case 2:
      // The browser doesn't tell whether location is on. That it is off is what leaves a phone without any position.
      return 'serviceOff';
    case 3:
      return 'timeout';
    default:
      return 'failed';
  }
}
