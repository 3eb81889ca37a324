/*
 * Shows one chosen picture as a square thumbnail with a remove button on top; the list of pictures
 * belongs to the parent, which does the removing.
 */
import Close from '@mui/icons-material/Close';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';

interface ReportPhotoProps {
  photo: Uint8Array;
  onRemove: () => void;
}

export const ReportPhoto = ({ photo, onRemove }: ReportPhotoProps) => (
  <Box sx={{ position: 'relative', width: 88, height: 88, borderRadius: '8px', overflow: 'hidden' }}>
    <PhotoPicture photo={photo} alt="Gambar laporan" sx={{ width: 1, height: 1, objectFit: 'cover' }} />
    <IconButton
      aria-label="Hapus gambar"
      onClick={onRemove}
      sx={{ position: 'absolute', top: 0, right: 0, color: 'white', filter: 'drop-shadow(0 0 2px black)' }}
    >
      <Close />
    </IconButton>
  </Box>
);
